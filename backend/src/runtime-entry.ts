import { randomUUID } from "node:crypto";
import { installDescriptorLog } from "@zova/client/descriptor-log";
import { installRuntimeDetach } from "@zova/client/runtime-detach";
import { runBrain } from "./start/run-brain.ts";

/** How the desktop starts the brain: its log on descriptor 3, a message channel on descriptor 4. */
const { healthy } = installDescriptorLog(3);
const stopWithDesktop = runBrain();
let isIndependent = false;

installRuntimeDetach(process, {
  incarnation: randomUUID(),
  ready: healthy,
  release: () => {
    isIndependent = true;
  },
  // The broken channel itself is the sign, below.
  failed: () => {},
});
process.on("disconnect", () => {
  if (!isIndependent) void stopWithDesktop();
});
