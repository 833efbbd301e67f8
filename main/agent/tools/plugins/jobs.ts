// Ends the work of plugins with the turn that has started it, because the user would still pay for it.
import { setTimeout as wait } from 'node:timers/promises'
import { isRecord, textOf } from '../../../../base/values'
import { appLogger, createUuid } from '../../../host'
import { cancelPluginJob } from '../../../plugins'
import type { ToolContext } from '../tool'

const CANCEL_INTERVAL_MS = 500

/**
 * The running jobs by the ids under which they are cancelled, each with the `uuid` that the model knows. A model could
 * choose a `uuid` that belongs to a job of the user.
 */
const running = new Map<string, unknown>()

/** Runs a job of a plugin, and cancels it when the turn is stopped or has ended. `run` gets the options with the job's id. */
export async function endWithTurn<Options, Result>(
  pluginId: string,
  options: Options,
  { signal }: Pick<ToolContext, 'signal'>,
  run: (options: Options) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted()
  const id = createUuid()
  const uuid = (isRecord(options) && textOf(options.uuid)) || id
  const cancel = async () => {
    // The plugin doesn't know the job before it is called, and the call may still wait for a proxy.
    while (running.has(id)) {
      await cancelPluginJob(pluginId, id).catch((error) =>
        appLogger.warn('A job of the agent was not cancelled:', error, pluginId),
      )
      await wait(CANCEL_INTERVAL_MS)
    }
  }
  running.set(id, uuid)
  signal.addEventListener('abort', cancel, { once: true })
  try {
    return await run(isRecord(options) ? { ...options, uuid, signalId: id } : options)
  } finally {
    running.delete(id)
    signal.removeEventListener('abort', cancel)
  }
}

/** Cancels the agent's jobs with this `uuid`, and none of the user's. */
export async function cancelAgentJobs(pluginId: string, uuid: string): Promise<void> {
  for (const [id, known] of running) if (known === uuid) await cancelPluginJob(pluginId, id)
}
