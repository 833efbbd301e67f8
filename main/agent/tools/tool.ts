// Defines a tool of the agent. The runner adapts the tools to the SDK, so their handlers don't depend on it.
import type { z } from 'zod'
import type { AppWindow } from '../../platform'

/** Describes the turn that calls a handler. */
export interface ToolContext {
  /** The absolute folder of the workspace's library. */
  workspacePath: string
  /** The chat's key, under which plugins report progress. Empty when the turn has none. */
  signalId: string
  /** Aborts when the turn is stopped or has ended. */
  signal: AbortSignal
  /** The window that receives the notifications. */
  window: AppWindow
  /** Absolute paths that the user typed in the questions of this chat, as typed: links are not resolved. */
  typedPaths: readonly string[]
  /** Web addresses that the user typed in the questions of this chat, in all possible readings. */
  typedAddresses: readonly string[]
  /**
   * The files that tools have created in the temporary folder. Handlers add to this set, which the chat keeps until the
   * host ends.
   */
  temporaryOutputs: Set<string>
  /** Shows the user a web address that a tool opens, and whether that has succeeded. */
  showAddress(address: string, status: 'running' | 'completed' | 'error'): void
}

export interface AgentTool<Shape extends z.ZodRawShape = z.ZodRawShape> {
  /** The name contains dots, such as "doc.read". The model sees underscores instead. */
  name: string
  description: string
  /** The SDK checks the input against it before `run` is called. */
  input: Shape
  /** The model gets the returned object as JSON. A thrown error becomes `{ success: false, error: { message } }`. */
  run(input: z.output<z.ZodObject<Shape>>, context: ToolContext): Promise<object>
}

/** Infers the type of the handler's input from the schema. */
export const defineTool = <Shape extends z.ZodRawShape>(tool: AgentTool<Shape>): AgentTool<Shape> => tool
