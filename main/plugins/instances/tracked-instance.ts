import type { PluginInstance } from '../../../base/plugin/instance'
import { isRecord } from '../../../base/values'
import { maskError, secretsOf, withoutSecrets } from './secrets'

/** Wraps a plugin's instance to track which calls and services are running on it. */
export class TrackedInstance {
  /** A proxy for the instance. Its operations always return promises, and the keys in their errors are masked. */
  readonly operations: PluginInstance
  isServiceStarted = false
  #runningCalls = 0

  /** This object is a member of `busy` while a call runs on the instance or its service is started. */
  constructor(
    readonly pluginId: string,
    private readonly instance: PluginInstance,
    private readonly secrets: string[],
    private readonly busy: Set<TrackedInstance>,
  ) {
    // The target is empty because a proxy may not wrap the members of a frozen object.
    this.operations = new Proxy(
      {},
      {
        has: (_, name) => Reflect.has(instance, name),
        get: (_, name) => {
          const member: unknown = Reflect.get(instance, name)
          if (typeof member !== 'function') return member
          return (...args: unknown[]) => this.#call(name, () => member.apply(this.instance, args), args)
        },
      },
    )
  }

  async #call(name: string | symbol, operation: () => unknown, args: unknown[]): Promise<unknown> {
    const wasStarted = this.isServiceStarted
    // Set before the start has finished, because a service that is still starting must also be stopped on quit.
    if (name === 'startService') this.isServiceStarted = true
    const secrets = () => [...this.secrets, ...secretsOf(args)]
    this.#runningCalls++
    this.busy.add(this)
    try {
      const result = await operation()
      if (name === 'stopService') this.isServiceStarted = false
      return isRecord(result) && result.success === false ? withoutSecrets(result, secrets()) : result
    } catch (error) {
      if (name === 'startService') this.isServiceStarted = wasStarted
      throw maskError(error, secrets())
    } finally {
      if (--this.#runningCalls === 0 && !this.isServiceStarted) this.busy.delete(this)
    }
  }
}
