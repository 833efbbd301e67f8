// The operations that the host calls on a plugin. Every operation is optional and may return a promise. Results are
// `unknown` because plugins come from outside: the caller parses what it gets.
import type { PluginContext } from './context'

export type OperationOptions = Record<string, unknown>

/** A job's id, bare or in a record such as {`signalId`, `processId`, `uuid`}: callers differ. */
type JobReference = string | OperationOptions

interface PluginOperations {
  modelLists(): unknown
  startService(): unknown
  stopService(): unknown
  checkService(): unknown

  translate(options: OperationOptions): unknown
  convert(options: OperationOptions): unknown
  chat(options: OperationOptions): unknown
  synthesize(options: OperationOptions): unknown
  analyze(options: OperationOptions): unknown
  downloadVideo(options: OperationOptions): unknown
  downloadSubtitle(options: OperationOptions): unknown
  downloadSubtitles(options: OperationOptions): unknown

  /** Called with a job's id, or with a type and the id. Every cancel returns false for a job that it doesn't know. */
  cancelRequest(typeOrId: string | undefined, id?: string): unknown
  cancelProcess(job: JobReference): unknown
  cancelParsePdf(job: JobReference): unknown
  cancelParse(job: JobReference): unknown
  abortProcess(job: JobReference): unknown
  stopProcess(job: JobReference): unknown
  cancel(job: JobReference): unknown
  cancelAllRequests(): unknown
  cancelAllProcesses(): unknown
}

/** It may have further operations, which `exec` calls by name with one record of options. */
export type PluginInstance = Partial<PluginOperations>

/** The exports of a plugin's main module, or their `default`. */
export interface PluginModule {
  getInstance(context: PluginContext): PluginInstance | Promise<PluginInstance>
  cancelAllRequests?(): unknown
}
