/** The name under which every vendor's tool registers our own MCP server. */
export const MCP_SERVER_NAME = "zova";

/** How agents see the names of our tools. */
export const MCP_TOOL_PREFIX = `mcp__${MCP_SERVER_NAME}__`;
