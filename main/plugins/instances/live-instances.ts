// The instances that exist. Each plugin has one that takes new calls; an instance that was replaced stays reachable
// while a call runs on it or its service is started, or nobody could stop that work any more.
import { uniq, withTimeout } from 'es-toolkit'
import { CodedError } from '../../../base/errors/coded-error'
import type { PluginInstance, PluginModule } from '../../../base/plugin/instance'
import type { OpenRecord } from '../../../bridge/records'
import { appLogger } from '../../host'
import { maskError, secretsOf } from './secrets'
import { TrackedInstance } from './tracked-instance'

const STOP_TIMEOUT_MS = 3000 // A plugin that hangs must still be removable.

interface Held {
  operations: Promise<PluginInstance>
  /** Set once the plugin has returned it. */
  instance?: TrackedInstance
}

export class LiveInstances {
  readonly #held = new Map<string, Held>()
  readonly #busy = new Set<TrackedInstance>()

  /** Returns the instance that takes new calls, also while it is being made. */
  held(pluginId: string): Promise<PluginInstance> | undefined {
    return this.#held.get(pluginId)?.operations
  }

  /** Holds what `make` returns in place of the plugin's earlier instance. When it throws, nothing is held. */
  create(
    pluginId: string,
    configuration: OpenRecord,
    make: () => Promise<PluginInstance>,
  ): Promise<PluginInstance> {
    const secrets = secretsOf(configuration)
    const track = (instance: PluginInstance) => {
      if (!instance) throw new CodedError('pluginNotInstalled', {}, { message: 'Plugin not found' })
      held.instance = new TrackedInstance(pluginId, instance, secrets, this.#busy)
      return held.instance.operations
    }
    const forget = (error: unknown) => {
      if (this.#held.get(pluginId) === held) this.#held.delete(pluginId)
      throw maskError(error, secrets)
    }
    const held: Held = { operations: make().then(track).catch(forget) }
    this.#held.set(pluginId, held)
    return held.operations
  }

  /** Returns the held instance, and then the replaced ones that are still at work. */
  all(pluginId: string): PluginInstance[] {
    return this.#of(pluginId).map(({ operations }) => operations)
  }

  withStartedService(pluginId: string): PluginInstance | undefined {
    return this.#of(pluginId).find(({ isServiceStarted }) => isServiceStarted)?.operations
  }

  /** Ends the work of the module and of all its instances, and forgets them. Never throws. */
  async drop(pluginId: string, module?: PluginModule): Promise<void> {
    const instances = this.#of(pluginId)
    this.#held.delete(pluginId)
    const steps = [() => module?.cancelAllRequests?.(), ...instances.flatMap(stopSteps)]
    // The steps don't wait for each other: one that hangs must not leave a child process running.
    await Promise.all(
      steps.map((step) =>
        withTimeout(async () => step(), STOP_TIMEOUT_MS).catch((error) =>
          appLogger.warn('Failed to stop a plugin:', error, pluginId),
        ),
      ),
    )
    for (const instance of instances) this.#busy.delete(instance)
  }

  async dispose(): Promise<void> {
    const ids = uniq([...this.#held.keys(), ...[...this.#busy].map(({ pluginId }) => pluginId)])
    await Promise.all(ids.map((pluginId) => this.drop(pluginId)))
  }

  #of(pluginId: string): TrackedInstance[] {
    const held = this.#held.get(pluginId)?.instance
    const busy = [...this.#busy].filter((instance) => instance.pluginId === pluginId)
    return held ? uniq([held, ...busy]) : busy
  }
}

const stopSteps = ({ operations, isServiceStarted }: TrackedInstance) => [
  () => operations.cancelAllRequests?.(),
  () => operations.cancelAllProcesses?.(),
  () => isServiceStarted && operations.stopService?.(),
]
