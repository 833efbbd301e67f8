// The tools that the agent is offered, in the order in which it sees them.
import type { AgentTool } from './tool'

export type { AgentTool, ToolContext } from './tool'

/** The server `sivu_docs`. */
export const documentTools: AgentTool[] = []

/** The server `sivu_plugins`. */
export const pluginTools: AgentTool[] = []
