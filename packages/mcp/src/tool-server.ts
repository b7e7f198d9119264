/*
 * Builds an MCP server for one seat, with each tool bound to the one caller that it acts for.
 */
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { MCP_SERVER_NAME } from "@zova/contracts/tools/mcp-name";
import { answerText, refusalText } from "./answer-text.ts";
import type { Caller } from "./tool.ts";
import { toolsFor } from "./tools.ts";

export function createToolServer(mode: string, caller: Caller): McpServer {
  const server = new McpServer({ name: MCP_SERVER_NAME, version: "1" });
  for (const [name, { description, input, run }] of toolsFor(mode)) {
    server.registerTool(name, { description, inputSchema: input }, async (given) => {
      try {
        return { content: [{ type: "text", text: answerText(await run(caller, given)) }] };
      } catch (error) {
        // A throw from the tool, or from wording its answer, becomes a text marked isError, so the
        // model reads the reason.
        return { content: [{ type: "text", text: refusalText(name, error) }], isError: true };
      }
    });
  }
  return server;
}
