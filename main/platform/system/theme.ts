import { Emitter } from '../../../base/emitter'
import type { Session } from '../chromium/session'
import type { Theme, ThemeSource } from '../types'
import { isSystemDark } from './system-colours'

/** Applies the theme to the pages, and reads from them whether the system is dark, since only a page can tell. */
export class PageTheme implements Theme {
  readonly #events = new Emitter<{ change: boolean }>()
  readonly #pages = new Set<Session>()
  #source: ThemeSource
  #isSeenDark = false
  #wasDark: boolean

  /** A browser that was started dark assumes that the system is dark too. */
  constructor(private readonly startedAs: ThemeSource) {
    this.#source = startedAs
    this.#wasDark = this.isDark
  }

  get source() {
    return this.#source
  }

  set source(source: ThemeSource) {
    if (!['light', 'dark', 'system'].includes(source)) throw new TypeError(`Unknown theme "${source}"`)
    this.#source = source
    for (const page of this.#pages) this.#apply(page).catch(() => {}) // The page is closing.
    this.#noteChange()
  }

  get isDark() {
    return this.#source === 'system' ? this.#isSeenDark : this.#source === 'dark'
  }

  onChange(listener: (isDark: boolean) => void) {
    return this.#events.on('change', listener)
  }

  async add(page: Session) {
    this.#pages.add(page)
    page.on('Target.detachedFromTarget', () => this.#pages.delete(page))
    page.on('Page.domContentEventFired', () => this.#follow(page))
    await this.#apply(page)
  }

  async #apply(page: Session) {
    const source = this.#source
    const value = source === 'system' ? await this.#systemColours() : source
    if (source !== this.#source) return
    await page.send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  /** "" lets the browser follow the system by itself. */
  async #systemColours(): Promise<string> {
    if (this.startedAs !== 'dark') return ''
    return (await isSystemDark()) ? 'dark' : 'light'
  }

  /** Reads each change of the page's colours until the page is closed or reloaded. */
  async #follow(page: Session) {
    try {
      for (let isDark: boolean | undefined; ; ) {
        isDark = await page.evaluate<boolean>(`(${nextColours})(${isDark})`)
        this.#isSeenDark = isDark
        this.#noteChange()
      }
    } catch {
      // After a reload, the event of the new document calls this function again.
    }
  }

  #noteChange() {
    if (this.isDark === this.#wasDark) return
    this.#wasDark = this.isDark
    this.#events.emit('change', this.isDark)
  }
}

/** Runs in the page. Resolves with whether it is dark, as soon as that differs from `known`. */
function nextColours(known: boolean | undefined): Promise<boolean> {
  const query = matchMedia('(prefers-color-scheme: dark)')
  return new Promise((resolve) => {
    const answer = () => {
      if (query.matches === known) return
      query.removeEventListener('change', answer)
      resolve(query.matches)
    }
    query.addEventListener('change', answer)
    answer()
  })
}
