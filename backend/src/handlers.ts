import { approvalHandlers } from "./approvals/handlers.ts";
import { brainHandlers } from "./brain/handlers.ts";
import { chatHandlers } from "./chats/handlers.ts";
import { checkoutHandlers } from "./checkouts/handlers.ts";
import { consentHandlers } from "./consent/handlers.ts";
import { controlHandlers } from "./control/handlers.ts";
import { crewHandlers } from "./crew/handlers.ts";
import { eventHandlers } from "./events/handlers.ts";
import { fleetHandlers } from "./fleet/handlers.ts";
import { githubHandlers } from "./github/handlers.ts";
import type { Handlers } from "./http/call.ts";
import { jobHandlers } from "./jobs/handlers.ts";
import { memoryHandlers } from "./memory/handlers.ts";
import { nativeChildHandlers } from "./native-children/handlers.ts";
import { peerHandlers } from "./peers/handlers.ts";
import { portfolioHandlers } from "./portfolio/handlers.ts";
import { questionHandlers } from "./questions/handlers.ts";
import { runnerHandlers } from "./runners/handlers.ts";
import { scheduleHandlers } from "./schedules/handlers.ts";
import { sessionHandlers } from "./sessions/handlers.ts";
import { streamHandlers } from "./streams/handlers.ts";
import { taskHandlers } from "./tasks/handlers.ts";
import { workflowHandlers } from "./workflows/handlers.ts";

/** One function for each operation; the type names the ones that are missing. */
export const handlers: Handlers = {
  ...approvalHandlers,
  ...brainHandlers,
  ...chatHandlers,
  ...checkoutHandlers,
  ...consentHandlers,
  ...controlHandlers,
  ...crewHandlers,
  ...eventHandlers,
  ...fleetHandlers,
  ...githubHandlers,
  ...jobHandlers,
  ...memoryHandlers,
  ...peerHandlers,
  ...nativeChildHandlers,
  ...portfolioHandlers,
  ...questionHandlers,
  ...runnerHandlers,
  ...scheduleHandlers,
  ...sessionHandlers,
  ...streamHandlers,
  ...taskHandlers,
  ...workflowHandlers,
};
