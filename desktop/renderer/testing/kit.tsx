// Every control on one page, for the eye. Run `npx vite -c desktop/vite.config.ts`, open /testing/kit.html; "?light" and "?dark" choose the desk.
import { type ReactNode, useState } from "react";
import { createRoot } from "react-dom/client";
import "../theme/styles.ts";
import "./kit.css";
import { Badge } from "../controls/badge.tsx";
import { Button } from "../controls/button.tsx";
import { Checkbox, CheckboxField } from "../controls/checkbox.tsx";
import { Dialog } from "../controls/dialog.tsx";
import { Input, Label, Textarea } from "../controls/fields.tsx";
import { HelpTip } from "../controls/help-tip.tsx";
import * as icons from "../controls/icons.tsx";
import { MenuItem } from "../controls/menu-item.tsx";
import { Popover } from "../controls/popover.tsx";
import { Rows } from "../controls/rows.tsx";
import { SegmentedControl } from "../controls/segmented-control.tsx";
import { Select } from "../controls/select.tsx";
import { Splitter } from "../controls/splitter.tsx";
import { Tooltip } from "../controls/tooltip.tsx";

/**
 * Lays out the controls in titled groups on one page, in their variants, sizes and disabled forms.
 * `Kit` holds the state for the controls that can be changed and passes each its value together
 * with the setter, so they respond as they would in the app. The address sets the desk and can
 * open the menu or the dialog from the start. Nothing here talks to a desktop, so no bridge is
 * installed.
 */
const query = new URLSearchParams(location.search);
// Only `light` is read. The desk is dark without it, so `dark` in the address changes nothing, and
// with both present light wins.
document.documentElement.dataset.deskTheme = query.has("light") ? "light" : "dark";

/**
 * One option is disabled, so that the list shows how it looks beside those that can be chosen.
 * Both vendor selects use this list, the one among the fields and the one in the dialog.
 */
const VENDORS = [
  { value: "claude-code", label: "Claude Code" },
  { value: "codex", label: "Codex" },
  { value: "cursor", label: "Cursor", disabled: true },
  { value: "opencode", label: "OpenCode" },
];

function Kit() {
  // Shared by the selects in the fields and in the dialog: a choice made in one also shows in the
  // other. The first value has to be one of `VENDORS`.
  const [vendor, setVendor] = useState("codex");
  // Moves the segmented control and nothing else. The desk keeps the theme that the address gave
  // it.
  const [theme, setTheme] = useState("system");
  // Belongs to the first checkbox alone. The mixed, off and disabled ones have fixed values and
  // empty handlers, so they keep their look when clicked.
  const [checked, setChecked] = useState(true);
  // With `menu` in the address the menu is open at the first render, so it can be looked at or
  // captured without a click. After that `onOpenChange` controls it.
  const [menu, setMenu] = useState(query.has("menu"));
  // Works like the menu, with `dialog` in the address. The dialog is closed by its own `onClose`
  // or by "Keep it"; its "Archive" button has no handler and leaves it open.
  const [dialog, setDialog] = useState(query.has("dialog"));
  // One number serves both the rows and the splitter, so dragging the splitter resizes the rows
  // next to it. It starts at 220, inside the splitter's range of 160 to 400.
  const [width, setWidth] = useState(220);
  // The icon group goes through the exports of the icons module, so a new icon appears without a
  // change here. The filter on the "Icon" prefix matters, because any other export would be
  // rendered as a component too. The popover hands its attributes to the trigger, and the button
  // has to spread them or the popover loses its link to it. Badges come in two passes over the
  // same tones, once with a dot and once as an outline.
  return (
    <main className="kit">
      <Group title="Buttons">
        <Button variant="default">Run task</Button>
        <Button variant="secondary">Secondary</Button>
        <Button>Outline</Button>
        <Button variant="ghost">Ghost</Button>
        <Button variant="destructive">Archive</Button>
        <Button variant="default" disabled>
          Disabled
        </Button>
        <Button size="sm">Small</Button>
        <Button variant="ghost" size="icon" aria-label="Add">
          <icons.IconPlus />
        </Button>
      </Group>
      <Group title="Fields">
        <span style={{ width: 220 }}>
          <Label htmlFor="api">API base</Label>
          <Input id="api" placeholder="http://localhost:4000" />
        </span>
        <Textarea rows={2} style={{ width: 220 }} defaultValue="Two lines of text" />
        <Select value={vendor} onValueChange={setVendor} options={VENDORS} aria-label="Vendor" />
        <Select value="" onValueChange={setVendor} options={[]} controlSize="sm" aria-label="Empty" />
        <SegmentedControl
          label="Theme"
          value={theme}
          onValueChange={setTheme}
          options={["system", "light", "dark"].map((value) => ({ value, label: value }))}
        />
      </Group>
      <Group title="Choices">
        <CheckboxField checked={checked} onCheckedChange={setChecked}>
          Continue orchestration automatically
        </CheckboxField>
        <Checkbox aria-label="Mixed" checked={false} indeterminate onCheckedChange={() => {}} />
        <Checkbox aria-label="Off" checked={false} onCheckedChange={() => {}} />
        <CheckboxField checked disabled onCheckedChange={() => {}}>
          Disabled
        </CheckboxField>
        <HelpTip label="What is this?">Merge, ship and other governed gates still wait for you.</HelpTip>
      </Group>
      <Group title="Badges">
        {(["neutral", "accent", "ready", "warn", "danger"] as const).map((tone) => (
          <Badge key={tone} tone={tone} dot>
            {tone}
          </Badge>
        ))}
        {(["neutral", "accent", "ready", "warn", "danger"] as const).map((tone) => (
          <Badge key={tone} tone={tone} variant="outline">
            {tone}
          </Badge>
        ))}
        <kbd className="ui-kbd">Ctrl+K</kbd>
      </Group>
      <Group title="Floating">
        <Popover
          open={menu}
          onOpenChange={setMenu}
          role="menu"
          label="Chat actions"
          trigger={(attributes) => <Button {...attributes}>Menu</Button>}
        >
          <MenuItem icon={<icons.IconMission />} hint="Enter">
            Rename
          </MenuItem>
          <MenuItem icon={<icons.IconFolder />}>Copy path</MenuItem>
          <MenuItem icon={<icons.IconClose />} danger>
            Archive
          </MenuItem>
        </Popover>
        <Tooltip label="Opens the command palette">
          <Button>Hover me</Button>
        </Tooltip>
        <Button onClick={() => setDialog(true)}>Dialog</Button>
        <Dialog
          open={dialog}
          onClose={() => setDialog(false)}
          title="Archive this session?"
          description="Its agents stop first. You find it again under Archived."
          footer={
            <>
              <Button onClick={() => setDialog(false)}>Keep it</Button>
              <Button variant="default">Archive</Button>
            </>
          }
        >
          <Select value={vendor} onValueChange={setVendor} options={VENDORS} aria-label="Vendor" />
        </Dialog>
      </Group>
      <Group title="Icons">
        {Object.entries(icons)
          .filter(([name]) => name.startsWith("Icon"))
          .map(([name, Icon]) => (
            <Icon key={name} size={20} title={name} />
          ))}
      </Group>
      <Group title="Rows and splitter">
        <span style={{ width }}>
          <Rows
            rows={[
              { label: "Workspace", value: "/home/ada/work/orbit" },
              { label: "Gate", value: "Waiting for approval", tone: "warn" },
            ]}
          />
        </span>
        <Splitter label="Width" value={width} min={160} max={400} sign={1} onChange={setWidth} />
      </Group>
    </main>
  );
}

/**
 * The `div` keeps the controls together apart from the heading, so that the style sheet can lay
 * them out as one block.
 */
function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2>{title}</h2>
      <div>{children}</div>
    </section>
  );
}

// The theme was put on the document element above, so the first paint already has the right desk.
createRoot(document.getElementById("root")!).render(<Kit />);
