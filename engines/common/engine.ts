// Creates the instance through which the host calls an engine.
import { mapValues } from 'es-toolkit'
import type { PluginContext } from '../../base/plugin/context'
import { CancelledError, explainError } from './errors'
import { cancelAllJobs, cancelJob, removeAbandonedJobs } from './jobs'
import { inLanguage } from './text'

/** An operation must parse its options, since they come from the window or the agent. */
type Operation = (context: PluginContext, options: unknown) => unknown

/** Returns the module's `getInstance`. It adds the cancel operations, and translates failures into the interface language. */
export const defineEngine =
  <Name extends string>(operations: Record<Name, Operation>) =>
  async (context: PluginContext) => {
    await withTranslatedErrors(context, () => removeAbandonedJobs(context))
    return {
      ...mapValues(
        operations,
        (operation) => (options?: unknown) =>
          withTranslatedErrors(context, () => operation(context, options ?? {})),
      ),
      cancel: cancelJob,
      cancelProcess: cancelJob,
      cancelRequest: cancelJob,
      cancelAllProcesses: cancelAllJobs,
      cancelAllRequests: cancelAllJobs,
    }
  }

async function withTranslatedErrors(context: PluginContext, work: () => unknown): Promise<unknown> {
  try {
    return await work()
  } catch (error) {
    if (error instanceof CancelledError) throw error
    throw new Error(inLanguage(explainError(error), context.getLanguage()), { cause: error })
  }
}
