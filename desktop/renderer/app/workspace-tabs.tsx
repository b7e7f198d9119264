/*
 * Shows the open chat, panel and agent jobs as a strip of tabs. `useOpenTabs` builds the list from
 * the store, `jobTab` dresses up a job, and `WorkspaceTabs` draws the result. Choosing or closing
 * a tab goes through the navigation actions, and the strip follows `activeTab` from the store. The
 * ids given to the buttons and to `aria-controls` must match those that the workspace gives its
 * panels.
 */
import type { DispatchJob } from "@zova/contracts/jobs/dispatch-job";
import { vendorShortLabel } from "@zova/contracts/vendors/vendor-sets";
import { type KeyboardEvent, type ReactNode, useEffect, useMemo, useRef } from "react";
import { cn } from "../controls/cn.ts";
import { IconClose } from "../controls/icons.tsx";
import { jobStatusFromJobState, paintJobStatus } from "../jobs/job-status.ts";
import { destinationLabel } from "../navigation/rail-destinations.ts";
import { titledSubagentTabs } from "../terminals/agent-tabs.ts";
import { VendorIcon } from "../vendors/vendor-icon.tsx";
import { capVisibleSubagentTabs, type SubagentTab } from "../workspace/subagent-tabs.ts";
import { closeTab, panelTabId, selectTab } from "./navigation.ts";
import { useApp, useAppState } from "./use-app.ts";
import "./workspace-tabs.css";

interface Tab {
  id: string;
  label: string;
  /**
   * Serves as both tooltip and accessible name. The chat and panel tabs leave it out, so their
   * visible label is what gets read.
   */
  name?: string;
  mark?: ReactNode;
  closing?: boolean;
}

/** What is open beside the conversation. With the conversation alone there is nothing to choose. */
export function WorkspaceTabs() {
  const app = useApp();
  const strip = useRef<HTMLDivElement>(null);
  const activeTab = useAppState((state) => state.activeTab);
  const tabs = useOpenTabs();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen tab comes into sight.
  useEffect(() => {
    // The ref is null while the empty placeholder is drawn. With "nearest", a tab already in full
    // view doesn't move the strip.
    strip.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [activeTab]);

  // The empty element keeps the strip's place in the title bar. This return must stay below the
  // hooks, which have to run in the same order on each render.
  if (tabs.length < 2) return <div className="workspace-tabs" />;

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Delete") return closeTab(app, activeTab);
    const at = tabs.findIndex(({ id }) => id === activeTab);
    // The arrows wrap around. With three tabs and the last active, `at` is 2 and ArrowRight gives
    // index 3 % 3 = 0; with the first active, ArrowLeft gives `tabs.at(-1)`, the last. Other keys
    // find no target and keep their default effect.
    const target = {
      ArrowRight: tabs[(at + 1) % tabs.length],
      ArrowLeft: tabs.at(at - 1),
      Home: tabs[0],
      End: tabs.at(-1),
    }[event.key];
    if (!target) return;
    event.preventDefault();
    selectTab(app, target.id);
    // Only the selected tab is in the Tab order, so focus has to move along with the selection.
    // The button can take it from script even while its `tabIndex` is still -1.
    document.getElementById(`workspace-tab-${target.id}`)?.focus();
  };
  return (
    <div ref={strip} className="workspace-tabs" role="tablist" aria-label="Open workspace tabs">
      {tabs.map((tab) => {
        const selected = tab.id === activeTab;
        return (
          <span key={tab.id} role="presentation" className={cn("workspace-tab", selected && "active")}>
            <button
              type="button"
              role="tab"
              id={`workspace-tab-${tab.id}`}
              aria-controls={`workspace-panel-${tab.id}`}
              aria-selected={selected}
              aria-label={tab.name}
              aria-keyshortcuts={tab.id === "chat" ? undefined : "Delete"}
              title={tab.name}
              className={cn(tab.closing && "tab-closing")}
              tabIndex={selected ? 0 : -1}
              onClick={() => selectTab(app, tab.id)}
              onKeyDown={onKeyDown}
            >
              {tab.mark}
              <span>{tab.label}</span>
            </button>
            {tab.id !== "chat" && (
              // For the pointer; a tab list may hold nothing but tabs.
              <button
                type="button"
                aria-hidden="true"
                tabIndex={-1}
                title="Close (Delete)"
                onClick={() => closeTab(app, tab.id)}
              >
                <IconClose size={12} />
              </button>
            )}
          </span>
        );
      })}
    </div>
  );
}

/**
 * Reads each part of the state with its own selector, since one that built a combined object would
 * answer something new every time.
 */
function useOpenTabs(): Tab[] {
  const chat = useAppState((state) => state.chat);
  const panel = useAppState((state) => state.panel);
  const jobTabs = useAppState((state) => state.jobTabs);
  const jobs = useAppState((state) => state.desktop?.dispatchJobs);
  const tasks = useAppState((state) => state.desktop?.tasks);
  const seen = useAppState((state) => state.seenJobIds);
  return useMemo(() => {
    // Without a chat the list is empty, even with a panel open, and the strip shows its
    // placeholder.
    if (!chat) return [];
    const own = jobs?.filter((job) => job.chatId === chat.id) ?? [];
    const jobById = new Map(own.map((job) => [job.id, job]));
    const taskTitles = new Map(tasks?.map(({ id, title }) => [id, title]));
    // Tabs whose job is gone or belongs to another chat are dropped before the cap, so they take
    // up none of its places. The `jobById.get(...)!` below relies on this filter too.
    const visible = capVisibleSubagentTabs(jobTabs.filter((tab) => jobById.has(tab.jobId)));
    return [
      { id: "chat", label: "Mission chat" },
      ...(panel ? [{ id: panelTabId(panel), label: destinationLabel(panel) }] : []),
      ...titledSubagentTabs(visible, own, taskTitles).map((tab) =>
        jobTab(tab, jobById.get(tab.jobId)!, seen.includes(tab.jobId)),
      ),
    ];
  }, [chat, panel, jobTabs, jobs, tasks, seen]);
}

function jobTab(tab: SubagentTab & { title: string }, job: DispatchJob, seen: boolean): Tab {
  // Waiting for approval outranks the job's own state: a running job with `waitingApproval` set is
  // painted as "awaiting-approval", whether or not it was seen.
  const status = job.waitingApproval ? "awaiting-approval" : jobStatusFromJobState(job.status, seen);
  const { word, className } = paintJobStatus(status);
  return {
    id: tab.jobId,
    label: tab.title,
    name: `${tab.title} · ${vendorShortLabel(job.vendor)} ${word}`,
    closing: tab.pendingCloseAt !== null,
    mark: (
      <>
        <span className={cn("activity-dot", className)} title={word} />
        <VendorIcon vendor={job.vendor} size={13} />
      </>
    ),
  };
}
