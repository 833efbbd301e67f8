import type { PluginInstance } from '../../../base/plugin/instance'
import { isRecord } from '../../../base/values'
import { maskError, secretsOf, withoutSecrets } from './secrets'

/** Watches the calls on a plugin's instance, so that no caller has to report what it has started. */
export class TrackedInstance {
  /** Stands for the instance. Its operations always return promises, and their errors show no keys. */
  readonly operations: PluginInstance
  isServiceStarted = false
  #runningCalls = 0

  /** The instance is a member of `busy` while a call runs on it or its service is started. */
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
    if (name === 'startService') this.isServiceStarted = true // A quit during the start must stop it too.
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
