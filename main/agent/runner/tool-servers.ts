// Offers our tools to the agent through MCP servers inside the host's process.
import type { McpServerConfig } from '@anthropic-ai/claude-agent-sdk'
import { messageOf } from '../../../base/values'
import type { AgentSdk } from '../process'
import { type AgentTool, documentTools, pluginTools, type ToolContext } from '../tools'

/** By default the agent gets only the first 2 KB of a reply that is longer than 50,000 characters. */
const TOOL_META = { 'anthropic/maxResultSizeChars': 500_000 }

/** Leaves out a server that can't be created, so that the agent can still use the others. */
export function createToolServers(sdk: AgentSdk, context: ToolContext): Record<string, McpServerConfig> {
  const servers: Record<string, McpServerConfig> = {}
  for (const [name, tools] of Object.entries({ sivu_docs: documentTools, sivu_plugins: pluginTools })) {
    try {
      servers[name] = sdk.createSdkMcpServer({
        name,
        version: '1.0.0',
        tools: tools.map((tool) => ({
          name: tool.name,
          description: tool.description,
          inputSchema: tool.input,
          handler: (input) => callTool(tool, input, context),
          _meta: TOOL_META,
        })),
      })
    } catch (error) {
      console.error(`[agent] failed to initialize ${name} MCP server:`, messageOf(error))
    }
  }
  return servers
}

/** Returns a failure as an ordinary reply, so that the model can react to it. */
async function callTool(tool: AgentTool, input: Record<string, unknown>, context: ToolContext) {
  try {
    context.signal.throwIfAborted()
    return toToolText(await tool.run(input, context))
  } catch (error) {
    return toToolText({ success: false, error: { message: messageOf(error) } })
  }
}

const toToolText = (reply: object) => ({
  content: [{ type: 'text' as const, text: JSON.stringify(reply, null, 2) }],
})
