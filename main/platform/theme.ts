import type { Session } from './chromium/session'
import { Emitter } from './emitter'
import type { Theme, ThemeSource } from './types'

/** Tells each page which colours to use; what the system uses, only a page knows. */
export class PageTheme implements Theme {
  readonly #events = new Emitter<{ change: boolean }>()
  readonly #pages = new Set<Session>()
  #source: ThemeSource = 'system'
  #isSystemDark = false

  get source() {
    return this.#source
  }

  set source(source: ThemeSource) {
    if (!['light', 'dark', 'system'].includes(source)) throw new TypeError(`Unknown theme "${source}"`)
    this.#change(() => {
      this.#source = source
    })
    for (const page of this.#pages) this.#apply(page).catch(() => {}) // a page that is just closing
  }

  get isDark() {
    return this.#source === 'system' ? this.#isSystemDark : this.#source === 'dark'
  }

  onChange(listener: (isDark: boolean) => void) {
    return this.#events.on('change', listener)
  }

  async add(page: Session) {
    this.#pages.add(page)
    if (this.#source !== 'system') await this.#apply(page)
  }

  remove(page: Session) {
    this.#pages.delete(page)
  }

  async #apply(page: Session) {
    const value = this.#source === 'system' ? '' : this.#source
    await page.send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  #change(change: () => void) {
    const before = this.isDark
    change()
    if (this.isDark !== before) this.#events.emit('change', this.isDark)
  }
}
