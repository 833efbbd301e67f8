// Ends the work of plugins with the turn that has started it, because the user would still pay for it.
import { setTimeout as wait } from 'node:timers/promises'
import { isRecord, textOf } from '../../../../base/values'
import { appLogger, createUuid } from '../../../host'
import { cancelPluginJob } from '../../../plugins'
import type { ToolContext } from '../tool'

const CANCEL_INTERVAL_MS = 500

/**
 * Runs a job of a plugin, and cancels it when the turn is stopped or has ended. `run` gets the options with the id by
 * which the plugin finds the job.
 */
export async function endWithTurn<Options, Result>(
  pluginId: string,
  options: Options,
  { signal }: Pick<ToolContext, 'signal'>,
  run: (options: Options) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted()
  const given = isRecord(options) ? textOf(options.uuid) : ''
  const id = given || createUuid()
  let isRunning = true
  const cancel = async () => {
    // The plugin doesn't know the job before it is called, and the call may still wait for a proxy.
    while (isRunning) {
      await cancelPluginJob(pluginId, id).catch((error) =>
        appLogger.warn('A job of the agent was not cancelled:', error, pluginId),
      )
      await wait(CANCEL_INTERVAL_MS)
    }
  }
  signal.addEventListener('abort', cancel, { once: true })
  try {
    return await run(isRecord(options) ? { ...options, uuid: id, signalId: id } : options)
  } finally {
    isRunning = false
    signal.removeEventListener('abort', cancel)
  }
}
