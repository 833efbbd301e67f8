// Keeps the translations of a document on disk until a run succeeds, so that a second run doesn't pay for them again.
import { createHash, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { parseJsonOrUndefined } from '../../base/extract-json'

const storedPairs = z.array(z.tuple([z.string(), z.string()]))

export class KeptTranslations {
  private constructor(
    private readonly folder: string,
    private readonly key: string,
    private readonly translations: Map<string, string>,
  ) {}

  /** `conditions` is everything else that a translation depends on: service, model, languages and instructions. */
  static async open(dataFolder: string, documentPath: string, conditions: object): Promise<KeptTranslations> {
    const hash = createHash('sha256').update(JSON.stringify(conditions))
    for await (const chunk of createReadStream(documentPath)) hash.update(chunk)
    const [folder, key] = [join(dataFolder, 'unfinished'), hash.digest('hex')]
    await mkdir(folder, { recursive: true })
    const translations = new Map<string, string>()
    for (const path of await filesOf(folder, key)) {
      // A crash may have cut the file short, or another job may just have removed it. Its texts are translated again.
      const stored = parseJsonOrUndefined(await readFile(path, 'utf8').catch(() => ''))
      for (const [source, translation] of storedPairs.safeParse(stored).data ?? [])
        translations.set(source, translation)
    }
    return new KeptTranslations(folder, key, translations)
  }

  has(source: string): boolean {
    return this.translations.has(source)
  }

  get(source: string): string | undefined {
    return this.translations.get(source)
  }

  /** Each batch has a file of its own, so two jobs never write the same one. */
  async add(pairs: [source: string, translation: string][]) {
    if (!pairs.length) return
    for (const [source, translation] of pairs) this.translations.set(source, translation)

    await writeFile(join(this.folder, `${this.key}-${randomUUID()}.json`), JSON.stringify(pairs))
  }

  async clear() {
    for (const path of await filesOf(this.folder, this.key)) await rm(path, { force: true })
  }
}

const filesOf = async (folder: string, key: string) =>
  (await readdir(folder)).filter((name) => name.startsWith(key)).map((name) => join(folder, name))
