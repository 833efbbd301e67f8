// The window's client of the host's updater. The outcome of each step arrives as a status.
import type { UpdateInfo, UpdateStatus } from '../../bridge/updates'
import { type HostChannel, host, hostChannel, type Sivu } from './host'

export type { UpdateError, UpdateInfo, UpdateStatus } from '../../bridge/updates'

export class UpdateManager {
  /** False once the check at the start has found that this copy of the application has nowhere to get releases from. */
  hasReleases = true

  constructor(
    private readonly host: Sivu,
    private readonly channel: HostChannel,
  ) {}

  async checkForUpdates(): Promise<{ updateAvailable: true; info: UpdateInfo } | { updateAvailable: false }> {
    const { updateInfo } = await this.host.app.checkForUpdates()
    return updateInfo ? { updateAvailable: true, info: updateInfo } : { updateAvailable: false }
  }

  silentCheckForUpdates = () => this.channel.invoke('silent-check-for-updates') as Promise<boolean>

  getCurrentVersion = () => this.host.app.getCurrentVersion()

  retryUpdateCheck = () => this.#request('retry-update-check')

  startUpdate = () => this.#request('start-update')

  cancelDownload = () => this.#request('cancel-download')

  quitAndInstall = () => this.#request('quit-and-install')

  /** Returns a function that removes the listener. */
  onUpdateStatus = (listener: (status: UpdateStatus) => void) =>
    this.channel.on('update-status', (_event, status) => listener(status))

  async #request(name: string) {
    await this.channel.invoke(name)
  }
}

export const updateManager = new UpdateManager(host, hostChannel)
