// The files of a book. Pictures, fonts and style sheets get `blob:` addresses when a chapter first needs them.
import { lookup } from 'mrmime'
import { resolveAddress } from './book-paths'
import { withRelativeTextSizes } from './text-sizes'

interface ZipFile {
  async(type: 'string'): Promise<string>
  async(type: 'arraybuffer'): Promise<ArrayBuffer>
}

const CSS_ADDRESS =
  /url\(\s*(?:"([^"\n]*)"|'([^'\n]*)'|([^\s"'()]*))\s*\)|(?<=@import\s*)["']([^"'\n]*)["']/gi
const MAX_IMPORT_DEPTH = 4 // This also ends circular imports.

export class BookResources {
  /**
   * Holds promises, so that requests made at the same time share one read and one blob.
   */
  readonly #urls = new Map<string, Promise<string>>()

  constructor(private readonly findFile: (path: string) => ZipFile | undefined) {}

  has(path: string): boolean {
    return this.findFile(path) !== undefined
  }

  readText(path: string): Promise<string> {
    return this.#requireFile(path).async('string')
  }

  async readBlob(path: string): Promise<Blob> {
    return new Blob([await this.#requireFile(path).async('arraybuffer')], { type: lookup(path) })
  }

  /**
   * Returns a URL for an address in the file at `basePath`. Files that the book does not contain get an empty one,
   * which loads nothing.
   */
  async urlOf(address: string, basePath: string, importDepth = 0): Promise<string> {
    // An address such as "#clip" points into its own document. Resolved, it would become a blob of
    // that whole file.
    if (/^\s*(data:|#)/i.test(address)) return address
    const { path = '', fragment = '' } = (address.trim() && resolveAddress(address, basePath)) || {}
    if (!this.has(path) || importDepth > MAX_IMPORT_DEPTH) return ''
    // The depth is part of the key because a sheet that imports itself would otherwise wait for
    // its own unfinished promise. With it, such a sheet is built for depths 0 to 4, and the import
    // at depth 5 gets an empty URL.
    const key = isStyleSheet(path) ? `${importDepth}:${path}` : path
    const url = this.#urls.get(key) ?? this.#createUrl(path, importDepth)
    this.#urls.set(key, url)
    return (await url) + (fragment && `#${encodeURIComponent(fragment)}`)
  }

  async resolveCss(css: string, basePath: string, importDepth = 0): Promise<string> {
    // `replace` cannot wait for promises, so the URLs are gathered first. Both passes meet the
    // matches in the same order, which lets `index` pair them.
    const addresses = [...css.matchAll(CSS_ADDRESS)].map(([, ...forms]) => forms.find(Boolean) ?? '')
    const urls = await Promise.all(addresses.map((address) => this.urlOf(address, basePath, importDepth)))
    let index = 0
    const resolved = css.replace(CSS_ADDRESS, () => `url(${JSON.stringify(urls[index++])})`)
    return withRelativeTextSizes(resolved)
  }

  dispose() {
    // A URL still being made is revoked once it is ready. `#createUrl` turns failures into an
    // empty string, so these promises do not reject.
    for (const url of this.#urls.values()) void url.then(URL.revokeObjectURL)
    this.#urls.clear()
  }

  async #createUrl(path: string, importDepth: number) {
    try {
      if (!isStyleSheet(path)) return URL.createObjectURL(await this.readBlob(path))
      const css = await this.resolveCss(await this.readText(path), path, importDepth + 1)
      return URL.createObjectURL(new Blob([css], { type: 'text/css' }))
    } catch (error) {
      console.warn(`"${path}" of the book could not be read:`, error)
      return ''
    }
  }

  #requireFile(path: string) {
    const file = this.findFile(path)
    if (!file) throw new Error(`The book has no "${path}"`)
    return file
  }
}

const isStyleSheet = (path: string) => path.toLowerCase().endsWith('.css')
