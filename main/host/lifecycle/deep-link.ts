// Links of the form sivu://#/route?name=value lead to a place in the main window.
import type { DeepLinkNavigation } from '../../../bridge/records'
import { appLogger } from '../diagnostics/logger'

const SCHEME = 'sivu://'

/** Returns the first link on a command line. Most systems pass a clicked link as an argument. */
export const findLink = (argv: readonly string[]) => argv.find((argument) => argument.startsWith(SCHEME))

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
    return value // A link that was written by hand can contain a bare "%".
  }
}

/** Opens links in the main window. A link that arrives before the window's page has loaded is opened afterwards. */
export class DeepLinks {
  #navigate: ((navigation: DeepLinkNavigation) => void) | undefined
  #pending: string | undefined

  /** Returns the waiting link and removes it. The caller has to open it, because `pageLoaded` no longer will. */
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

  /** Must be called each time the page has loaded. The waiting link is opened once, not again after a reload. */
  pageLoaded(navigate: (navigation: DeepLinkNavigation) => void) {
    this.#navigate = navigate
    const link = this.#pending
    this.#pending = undefined
    this.open(link)
  }
}
