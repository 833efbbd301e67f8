// Stands in for the panel of a desktop: the watcher at which tray icons register, on a separate session bus.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { Message, type MessageBus, sessionBus } from '@jellybrick/dbus-next'
import { onTestFinished } from 'vitest'

const WATCHER = 'org.kde.StatusNotifierWatcher'
const BUS = 'org.freedesktop.DBus'

export class DesktopTray {
  #icons: string[] = []

  private constructor(
    readonly address: string,
    private readonly bus: MessageBus,
  ) {
    bus.addMethodHandler((call) => {
      if (call.member !== 'RegisterStatusNotifierItem') return false
      this.#icons.push(String(call.body[0]))
      bus.send(Message.newMethodReturn(call))
      return true
    })
  }

  /** Starts a bus without a panel. It ends with the test. */
  static async startBus(): Promise<DesktopTray> {
    const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const busAddress = String(await once(daemon.stdout, 'data')).trim()
    const bus = sessionBus({ busAddress })
    onTestFinished(() => {
      bus.disconnect()
      daemon.kill()
    })
    return new DesktopTray(busAddress, bus)
  }

  /** Starts the panel anew, without any icons. */
  async startPanel() {
    await this.bus.releaseName(WATCHER)
    this.#icons = []
    await this.bus.requestName(WATCHER)
  }

  /** The bus names of the registered icons that are still connected. */
  async icons(): Promise<string[]> {
    const [names] = await this.#call(BUS, '/org/freedesktop/DBus', `${BUS}.ListNames`)
    return this.#icons.filter((icon) => (names as string[]).includes(icon))
  }

  /** Calls a method of the only icon. The name of the method includes its interface. */
  async callIcon(path: string, method: string, signature: string, body: unknown[]): Promise<unknown[]> {
    const [icon = ''] = await this.icons()
    return this.#call(icon, path, method, signature, body)
  }

  async #call(destination: string, path: string, method: string, signature = '', body: unknown[] = []) {
    const dot = method.lastIndexOf('.')
    const target = { destination, path, interface: method.slice(0, dot), member: method.slice(dot + 1) }
    return (await this.bus.call(new Message({ ...target, signature, body })))?.body ?? []
  }
}
