// The two ways to name a file of a book: its path in the zip, and the href that annotations and reading positions
// store.

/** Two hrefs name the same chapter when their normalised forms are equal. */
export function normalizeHref(href: string): string {
  if (!href) return ''
  const path = href.replace(/[#?].*$/s, '').replace(/^\.\//, '')
  return (path.includes(':') ? path : `/${path}`).replace(/\/+/g, '/')
}

export interface BookAddress {
  /** Decoded, from the root of the zip. */
  path: string
  fragment: string
}

const ROOT = 'book://zip/'

/** Resolves an address in the file at `basePath`. Returns undefined for one outside the book. */
export function resolveAddress(address: string, basePath: string): BookAddress | undefined {
  const url = URL.parse(address, ROOT + basePath.split('/').map(encodeURIComponent).join('/'))
  if (!url?.href.startsWith(ROOT)) return undefined
  return { path: decode(url.pathname.slice(1)), fragment: decode(url.hash.slice(1)) }
}

/** Some books have an unescaped "%" in their names. */
function decode(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
