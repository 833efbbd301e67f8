// GitHub's record of the latest release, and its downloads, which redirect as the real ones do.
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename } from 'node:path'

export class GithubReleases {
  /** Undefined: the repository has no release. */
  record: Record<string, unknown> | undefined
  files = new Map<string, Buffer>()
  /** What happens to downloads of an archive; "stall" and "cut" come after its first half. */
  fault: 'stall' | 'cut' | 'damage' | undefined
  /** Where downloads are redirected to, instead of this server. */
  storageUrl: string | undefined
  readonly #server = createServer((request, response) => this.#answer(request, response))

  static async start() {
    const github = new GithubReleases()
    await once(github.#server.listen(0, '127.0.0.1'), 'listening')
    return github
  }

  get url() {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  /** The environment variables that make Sivu ask this server for updates. */
  get env() {
    return {
      SIVU_UPDATE_API_URL: this.url,
      SIVU_UPDATE_REPOSITORY_OWNER: 'us',
      SIVU_UPDATE_REPOSITORY_NAME: 'sivu',
    }
  }

  publish(version: string, archive: Buffer, { digestLine = '', notes = '' } = {}) {
    const name = `sivu-${version}.zip`
    const line = digestLine || `${createHash('sha512').update(archive).digest('hex')}  ${name}\n`
    this.files = new Map([
      [name, archive],
      [`${name}.sha512`, Buffer.from(line)],
    ])
    this.record = { tag_name: `v${version}`, body_html: notes, draft: false, prerelease: false }
  }

  stop() {
    this.#server.close()
    this.#server.closeAllConnections()
  }

  #answer({ url = '', headers }: IncomingMessage, response: ServerResponse) {
    const file = this.files.get(basename(url))
    if (url === '/repos/us/sivu/releases/latest' && this.record) {
      const assets = [...this.files].map(([name, { length }]) => ({
        name,
        size: length,
        browser_download_url: `${this.url}/download/${name}`,
      }))
      const withoutHtml = headers.accept !== 'application/vnd.github.html+json' && { body_html: undefined }
      response.end(JSON.stringify({ ...this.record, assets, ...withoutHtml }))
    } else if (!file) response.writeHead(404).end()
    else if (url.startsWith('/download/'))
      response.writeHead(302, { location: `${this.storageUrl ?? ''}/storage/${basename(url)}` }).end()
    else this.#send(file, url.endsWith('.zip') ? this.fault : undefined, response)
  }

  #send(file: Buffer, fault: GithubReleases['fault'], response: ServerResponse) {
    response.writeHead(200, { 'content-length': file.length })
    if (!fault) response.end(file)
    else if (fault === 'damage') response.end(Buffer.from(file).reverse())
    else response.write(file.subarray(0, file.length / 2), () => fault === 'cut' && response.destroy())
  }
}
