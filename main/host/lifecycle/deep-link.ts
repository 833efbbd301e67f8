// Links of the form sivu://#/route?name=value lead to a place in the main window.
import type { DeepLinkNavigation } from '../../../bridge/records'
import { appLogger } from '../diagnostics/logger'

const SCHEME = 'sivu://'

/** The first link among the arguments of a start: on most systems a link arrives that way. */
export const linkAmong = (argv: readonly string[]) => argv.find((argument) => argument.startsWith(SCHEME))

export function parseDeepLink(link: string): DeepLinkNavigation {
  const [path = '', query = ''] = splitOnce(link.replace(SCHEME, ''), '?')
  const route = path.replace('#', '').replace('/reader/', '/pdf-reader/')
  const params = query
    .split('&')
    .filter(Boolean)
    .map((piece) => splitOnce(piece, '='))
    .map(([name = '', value = '']) => [name, decode(value)])
  return { route: route.startsWith('/') ? route : `/${route}`, params: Object.fromEntries(params) }
}

function readLink(link: string): DeepLinkNavigation {
  const navigation = parseDeepLink(link)
  appLogger.info('openUrl', navigation)
  return navigation
}

const splitOnce = (text: string, separator: string) => {
  const at = text.indexOf(separator)
  return at < 0 ? [text] : [text.slice(0, at), text.slice(at + 1)]
}

function decode(value: string): string {
  try {
    return decodeURIComponent(value)
  } catch {
    return value // "100%" was written by hand, and means itself
  }
}

/** Opens links in the main window. One that comes before the window's page has loaded waits for it. */
export class DeepLinks {
  #navigate: ((navigation: DeepLinkNavigation) => void) | undefined
  #pending: string | undefined

  /** The link of this start. Whoever takes it hands it to the window in another way than by `pageLoaded`. */
  takePending(): DeepLinkNavigation | undefined {
    const link = this.#pending
    this.#pending = undefined
    return link === undefined ? undefined : readLink(link)
  }

  open(link: string | undefined) {
    if (!link) return
    if (!this.#navigate) {
      this.#pending = link
      return
    }
    this.#navigate(readLink(link))
  }

  /** To be called each time the page has loaded. A link that waited is opened once, not again after a reload. */
  pageLoaded(navigate: (navigation: DeepLinkNavigation) => void) {
    this.#navigate = navigate
    const link = this.#pending
    this.#pending = undefined
    this.open(link)
  }
}
