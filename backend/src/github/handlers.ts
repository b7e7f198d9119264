/*
 * Passes a given GitHub sign-in to the credential module and reports its status, judged by the
 * store's clock. The sign-in isn't written to the store.
 */
import type { githubOperations } from "@zova/client/operations/github";
import type { Handlers } from "../http/call.ts";
import { githubStatus, setCredential } from "./credential.ts";

export const githubHandlers: Handlers<keyof typeof githubOperations> = {
  getGitHubStatus: ({ store }) => githubStatus(store.now()),
  setGitHubCredential: ({ input }) => {
    setCredential(input);
    return { ok: true };
  },
};
