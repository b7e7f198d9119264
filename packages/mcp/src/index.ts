#!/usr/bin/env node
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
import { openSeat } from "./open-seat.ts";
import { createToolServer } from "./tool-server.ts";

const caller = openSeat(process.env);
if (!caller) {
  console.error("zova-mcp works for the agents that ZOVA starts: this one has no seat.");
  process.exit(1);
}
await createToolServer(process.env.ZOVA_MCP_MODE ?? "", caller).connect(new StdioServerTransport());
