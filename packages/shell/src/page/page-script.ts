import { guardPage } from "./guards.ts";
import { askPerson } from "./message-box.ts";
import { openTransport } from "./transport.ts";

/** The origin of our own pages. Nothing listens there: the shell answers its requests itself. */
export const PAGE_ORIGIN = "https://app.zova.localhost";
export const BINDING = "zovaBinding";
export const RECEIVER = "zovaReceiver";

/**
 * The script that runs before every page, in every frame. It takes the binding away first,
 * so that no page script and no inner frame ever finds it.
 */
export function pageScript(bridgeSource: string, pageArguments: readonly string[]): string {
  return `(() => {
const binding = globalThis.${BINDING};
delete globalThis.${BINDING};
if (window !== top || location.origin !== "${PAGE_ORIGIN}") return;
const tell = (message) => binding(JSON.stringify(message));
const { transport, receiver } = (${openTransport})(tell, ${JSON.stringify(pageArguments)});
Object.defineProperty(window, "${RECEIVER}", { value: Object.freeze({ ...receiver, askPerson: ${askPerson} }) });
(${guardPage})(tell);
${bridgeSource}
;bridge.expose(transport);
})()`;
}
