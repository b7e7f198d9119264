import { randomUUID } from "node:crypto";
import { installDescriptorLog } from "@zova/client/descriptor-log";
import { installRuntimeDetach } from "@zova/client/runtime-detach";
import { runBrain } from "./start/run-brain.ts";

/** How the desktop starts the brain: its log on descriptor 3, a message channel on descriptor 4. */
const { healthy } = installDescriptorLog(3);
const stop = runBrain();
let independent = false;

installRuntimeDetach(process, {
  incarnation: randomUUID(),
  ready: healthy,
  release: () => {
    independent = true;
  },
  failed: () => {},
});
process.on("disconnect", () => {
  if (!independent) stop("the desktop is gone");
});
