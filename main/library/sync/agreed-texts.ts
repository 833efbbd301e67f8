// Keeps the notes and text files as both sides last agreed on them. The ledger holds only their digests, which are not
// enough to merge texts by paragraphs.
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import { appLogger, ensureFolder, ifMissing, parseJson, replaceFile } from '../../host'

const HOLDS_TEXTS = /^noteData\.json$|(^|[/.])content\.json$/

export class AgreedTexts {
  constructor(private readonly folder: string) {}

  holds = (path: string) => HOLDS_TEXTS.test(path)

  /** Returns undefined when there is no copy that can be used. The caller compares its parts with the ledger. */
  async read(path: string): Promise<unknown> {
    if (!this.holds(path)) return undefined
    try {
      const packed = await readFile(this.#copyOf(path)).catch(ifMissing)
      return packed && (await parseJson(await promisify(gunzip)(packed)))
    } catch (error) {
      appLogger.warn(`The last synced version of ${path} can't be read:`, error)
      return undefined
    }
  }

  async keep(path: string, content: Buffer) {
    if (!this.holds(path)) return
    await ensureFolder(this.folder)
    await replaceFile(this.#copyOf(path), await promisify(gzip)(content))
  }

  #copyOf(path: string): string {
    return join(this.folder, `${createHash('sha256').update(path).digest('hex').slice(0, 32)}.gz`)
  }
}
