// Which pages of a PDF are translated, so that nobody pays for them again by mistake.
import { intersection } from 'es-toolkit'
import { pagesInRanges, parsePageSelection } from '../../../base/pdf/page-selection'
import { isTranslatedFile, type TranslatedFileEntry } from './translate-keys'

interface ChosenPages {
  targetLang: string
  /** As the user has typed it. Empty for all pages. */
  pageRange: string
}

export const translatedFilesIn = (translates: ReadonlyMap<string, unknown>): TranslatedFileEntry[] =>
  [...translates.values()].filter(isTranslatedFile)

/** Returns whether one of the chosen pages is translated into the language, by whatever service. */
export function arePagesTranslated(
  translates: ReadonlyMap<string, unknown>,
  { targetLang, pageRange }: ChosenPages,
  pagesCount?: number,
): boolean {
  return translatedFilesIn(translates).some(({ lang, pageRanges }) => {
    if (lang !== targetLang) return false
    if (!pageRange || !pageRanges) return true
    const count = pagesCount ?? Math.max(...pageRanges.flat())
    return intersection(parsePageSelection(pageRange, count), pagesInRanges(pageRanges, count)).length > 0
  })
}

/**
 * Returns whether translating only the chosen pages would put the others back into the source language. The engine keeps
 * them only if it has stored their texts, which older versions didn't do.
 */
export function losesOtherPages(
  translates: ReadonlyMap<string, unknown>,
  { translateId, pageRange }: { translateId: string; pageRange: string },
): boolean {
  const replaced = translates.get(translateId)
  return Boolean(pageRange) && isTranslatedFile(replaced) && !replaced.pageRanges
}
