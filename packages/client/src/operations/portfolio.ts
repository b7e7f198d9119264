import { AttentionPortfolio } from "@zova/contracts/work/attention-portfolio";
import { z } from "zod";
import { operation } from "./operation.ts";

export const portfolioOperations = {
  /** The missions of that status, the latest change first, at most 200. */
  getPortfolio: operation({
    method: "GET",
    path: "/api/portfolio",
    access: "operator",
    args: [],
    input: z.strictObject({ status: z.enum(["active", "archived"]).default("active") }),
    answer: AttentionPortfolio,
  }),
};
