// Stores beside a translated PDF which of its pages are translated, with their texts. A later translation of other pages
// writes the PDF anew from the source document, and sets these pages again without paying for them.
import { readFile, writeFile } from 'node:fs/promises'
import { z } from 'zod'
import { parseJsonOrUndefined } from '../../base/extract-json'

const storedPages = z.object({
  /** Pairs of first and last page, counted from 1. */
  pageRanges: z.array(z.tuple([z.number(), z.number()])),
  texts: z.array(z.tuple([z.string(), z.string()])),
})

export type TranslatedPages = z.infer<typeof storedPages>

/** Returns undefined if nothing is stored. A damaged file counts as none. */
export async function readTranslatedPages(path: string): Promise<TranslatedPages | undefined> {
  const text = await readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error
    return ''
  })
  return storedPages.safeParse(parseJsonOrUndefined(text)).data
}

export const writeTranslatedPages = (path: string, pages: TranslatedPages) =>
  writeFile(path, JSON.stringify(pages))
