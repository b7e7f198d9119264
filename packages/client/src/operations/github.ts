import { GitHubCredential, GitHubStatus } from "@zova/contracts/github/github-credential";
import { z } from "zod";
import { Done } from "./forms.ts";
import { operation } from "./operation.ts";

export const githubOperations = {
  getGitHubStatus: operation({
    method: "GET",
    path: "/api/github/credential",
    access: "operator",
    args: [],
    input: z.strictObject({}),
    answer: GitHubStatus,
  }),
  /** The brain forgets it when it ends: the desktop sends it at each start. */
  setGitHubCredential: operation({
    method: "PUT",
    path: "/api/github/credential",
    access: "operator",
    args: [],
    input: GitHubCredential,
    answer: Done,
  }),
};
