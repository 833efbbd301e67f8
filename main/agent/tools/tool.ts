// What a tool of the agent is. The runner adapts these to the SDK, so handlers know nothing of it.
import type { z } from 'zod'
import type { AppWindow } from '../../platform'

/** What a handler knows about the turn that calls it. */
export interface ToolContext {
  /** The absolute folder of the workspace's library. */
  workspacePath: string
  /** The chat's key, under which plugins report progress. Empty when the turn has none. */
  signalId: string
  /** Aborts when the turn is stopped or has ended. */
  signal: AbortSignal
  /** Receives the pushes. */
  window: AppWindow
  /** Absolute paths that the user typed in the questions of this chat, as typed: links are not resolved. */
  typedPaths: readonly string[]
  /** Web addresses that the user typed in the questions of this chat, in every way to read them. */
  typedAddresses: readonly string[]
  /** What tools made in the temporary folder. Handlers add to it, and it lasts as long as the session. */
  temporaryOutputs: Set<string>
  /** Shows the user a web address that a tool opens, and what becomes of it. */
  showAddress(address: string, status: 'running' | 'completed' | 'error'): void
}

export interface AgentTool<Shape extends z.ZodRawShape = z.ZodRawShape> {
  /** With dots, such as "doc.read". The model sees underscores. */
  name: string
  description: string
  /** The SDK checks the input against it before `run` is called. */
  input: Shape
  /** The model gets the returned object as JSON. A thrown error becomes `{ success: false, error: { message } }`. */
  run(input: z.output<z.ZodObject<Shape>>, context: ToolContext): Promise<object>
}

/** Infers the type of the handler's input from the schema. */
export const defineTool = <Shape extends z.ZodRawShape>(tool: AgentTool<Shape>): AgentTool<Shape> => tool
