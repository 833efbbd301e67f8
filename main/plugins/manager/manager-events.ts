/** The arguments that the listeners of each event get after the plugin id. */
interface EventArguments {
  onInstall: []
  onPluginUpdate: [oldVersion: string, newVersion: string]
  onUninstall: []
  onPluginLoad: []
  onPluginError: [message: string]
  onComponentLoad: []
  onComponentUnload: []
  onDownloadStart: [url: string]
  onDownloadComplete: [path: string]
  onDownloadError: [message: string]
}

type EventName = keyof EventArguments
type Listener<Name extends EventName> = (pluginId: string, ...args: EventArguments[Name]) => void

export interface ListenerLogger {
  error(message: string): void
}

/** The listener hooks of the plugin manager. A listener that throws stops neither the manager nor the others. */
export class ManagerEvents {
  readonly #listeners = new Map<EventName, Set<unknown>>()

  constructor(private readonly logger?: ListenerLogger) {}

  addEventListener<Name extends EventName>(name: Name, listener: Listener<Name>) {
    this.#listeners.set(name, (this.#listeners.get(name) ?? new Set()).add(listener))
  }

  removeEventListener<Name extends EventName>(name: Name, listener: Listener<Name>) {
    this.#listeners.get(name)?.delete(listener)
  }

  emitEvent<Name extends EventName>(name: Name, pluginId: string, ...args: EventArguments[Name]) {
    for (const listener of [...(this.#listeners.get(name) ?? [])] as Listener<Name>[]) {
      try {
        listener(pluginId, ...args)
      } catch (error) {
        this.logger?.error(`Error in ${name} listener: ${error}`)
      }
    }
  }
}
