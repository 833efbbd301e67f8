import type { SettingsRecord } from '../../../bridge/records'
import type { Platform } from '../../platform'
import { appLogger } from '../diagnostics/logger'
import { application } from '../diagnostics/system'
import { applicationIcon } from '../paths'
import { hostText } from '../texts'

export interface TrayActions {
  showWindow(): void
  relaunch(): void
  quit(): void
}

/** Shows an icon in the system's tray, unless the user has switched it off. */
export class Tray {
  #icon: { dispose(): void } | undefined
  #isWanted = false
  #language: string | undefined

  constructor(
    private readonly platform: Pick<Platform, 'tray' | 'dialogs'>,
    private readonly actions: TrayActions,
  ) {}

  applySettings({ tray, language }: SettingsRecord) {
    const isWanted = tray?.enabled !== false
    if (isWanted === this.#isWanted && language === this.#language) return
    this.dispose()
    this.#isWanted = isWanted
    this.#language = language
    if (isWanted) this.#icon = this.#create()
  }

  dispose() {
    this.#icon?.dispose()
    this.#icon = undefined
    this.#isWanted = false
  }

  #create() {
    const { showWindow, relaunch, quit } = this.actions
    return this.platform.tray.create({
      icon: applicationIcon,
      tooltip: 'Sivu AI',
      onClick: showWindow,
      onError: (error) => appLogger.warn('Error initializing tray:', error),
      menu: [
        { label: hostText('showWindow'), onClick: showWindow },
        null,
        { label: hostText('restart'), onClick: relaunch },
        { label: hostText('about'), onClick: () => this.#showAbout() },
        { label: hostText('quit'), onClick: quit },
      ],
    })
  }

  #showAbout() {
    return this.platform.dialogs.message({
      kind: 'info',
      title: application.name,
      message: application.name,
      detail: `${hostText('version')}: ${application.version}`,
    })
  }
}
