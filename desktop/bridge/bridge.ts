/*
 * Builds the two objects a page sees from the table of request methods. A call on one of them
 * looks up its channel, shapes its arguments by the method's row and goes out through the
 * transport's request. Events come back through subscriptions, and terminals take their own path
 * through createTerminalPorts.
 */
import type { PageTransport } from "@zova/shell/shell";
import {
  BRIDGE_EVENT_CHANNELS,
  type BridgeEventChannel,
  CLOUD_JOB_EVENT_CHANNEL,
  channelOf,
  REQUEST_METHODS,
  type RequestMethod,
  requestRow,
} from "../shared/channels.ts";
import { GLASS_VIBRANCY_ARG } from "../shared/desk-theme.ts";
import { createTerminalPorts } from "./terminal-ports.ts";

/** Gives a page of ours `zova` and `zovaCloud`, its only way to the main process. */
export function expose(transport: PageTransport): void {
  // Groups other than these three end up as nested objects on zova. The terminal group is taken
  // out because open, which isn't a plain request, has to be added to it.
  const { plain, cloud, terminal, ...groups } = requestMethods(transport);

  transport.expose("zova", {
    ...plain,
    ...groups,
    terminal: { ...terminal, open: createTerminalPorts(transport) },
    glassVibrancy: transport.pageArguments.includes(GLASS_VIBRANCY_ARG),
    on(channel: string, listener: (value: unknown) => void) {
      // Checked at run time, since a page can pass any string whatever the types say.
      if (!BRIDGE_EVENT_CHANNELS.includes(channel as BridgeEventChannel)) {
        throw new Error(`unknown event channel: ${channel}`);
      }
      // The wrapper passes on the value alone, so a port that came with it doesn't reach the
      // listener.
      return transport.subscribe(channel, (value) => listener(value));
    },
  });

  transport.expose("zovaCloud", {
    ...cloud,
    onJobEvent: (listener: (value: unknown) => void) =>
      transport.subscribe(CLOUD_JOB_EVENT_CHANNEL, (value) => listener(value)),
  });
}

type Method = (...values: unknown[]) => Promise<unknown>;

/** The methods by their group; those without one are "plain". */
function requestMethods(transport: PageTransport): Record<string, Record<string, Method>> {
  const groups: Record<string, Record<string, Method>> = {};
  for (const method of REQUEST_METHODS) {
    // "terminal.close" gives group "terminal" and name "close"; "getState" has no dot and goes to
    // "plain".
    const [group, name] = method.includes(".") ? method.split(".") : ["plain", method];
    // Being async, it turns an error thrown while the values are shaped into a rejection, so
    // callers handle one kind of failure.
    const call: Method = async (...values) => transport.request(channelOf(method), valuesToSend(method, values));
    groups[group!] = { ...groups[group!], [name!]: call };
  }
  return groups;
}

/**
 * A number keeps that many leading arguments and drops the rest. A string wraps the first one
 * under that name, so selectChat("c") sends [{ chatId: "c" }]. A function builds the single value
 * itself and may throw to refuse.
 */
function valuesToSend(method: RequestMethod, values: unknown[]): unknown[] {
  const { sends } = requestRow(method);
  if (typeof sends === "number") return values.slice(0, sends);
  if (typeof sends === "string") return [{ [sends]: values[0] }];
  return [sends(...(values as never[]))];
}
