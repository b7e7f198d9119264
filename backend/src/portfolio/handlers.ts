/*
 * Passes the wanted chat status on to the portfolio and returns what it derives.
 */
import type { portfolioOperations } from "@zova/client/operations/portfolio";
import type { Handlers } from "../http/call.ts";
import { getPortfolio } from "./portfolio.ts";

export const portfolioHandlers: Handlers<keyof typeof portfolioOperations> = {
  getPortfolio: ({ store, input }) => getPortfolio(store, input.status),
};
