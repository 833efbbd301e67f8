// Keeps the instances of all plugins. Each plugin has one that takes new calls; an instance that was replaced stays
// here while a call runs on it or its service is started, because that work could otherwise not be stopped.
import { uniq, withTimeout } from 'es-toolkit'
import { CodedError } from '../../../base/errors/coded-error'
import type { PluginInstance, PluginModule } from '../../../base/plugin/instance'
import type { OpenRecord } from '../../../bridge/records'
import { appLogger } from '../../host'
import { maskError, secretsOf } from './secrets'
import { TrackedInstance } from './tracked-instance'

const STOP_TIMEOUT_MS = 3000 // The user must be able to remove a plugin that hangs.

interface Held {
  operations: Promise<PluginInstance>
  /** Only set once the plugin has returned the instance. */
  instance?: TrackedInstance
}

export class LiveInstances {
  readonly #held = new Map<string, Held>()
  readonly #busy = new Set<TrackedInstance>()

  /** Returns the instance that takes new calls. The promise exists while the instance is still being created. */
  held(pluginId: string): Promise<PluginInstance> | undefined {
    return this.#held.get(pluginId)?.operations
  }

  /**
   * Replaces the plugin's current instance by the one that `make` returns. When `make` throws, the plugin has no
   * instance.
   */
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

  /** Returns the current instance, followed by the replaced ones that are still in use. */
  all(pluginId: string): PluginInstance[] {
    return this.#of(pluginId).map(({ operations }) => operations)
  }

  withStartedService(pluginId: string): PluginInstance | undefined {
    return this.#of(pluginId).find(({ isServiceStarted }) => isServiceStarted)?.operations
  }

  /** Stops the work of the module and of all its instances, and removes the instances. Never throws. */
  async drop(pluginId: string, module?: PluginModule): Promise<void> {
    const instances = this.#of(pluginId)
    this.#held.delete(pluginId)
    const steps = [() => module?.cancelAllRequests?.(), ...instances.flatMap(stopSteps)]
    // The steps run in parallel, so that one that hangs doesn't prevent the others from stopping a child process.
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
