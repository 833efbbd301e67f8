// A chapter of a book with its texts to translate.
import { blockText } from '../../block-text'
import { findEarlierBlocks, findTextBlocks } from '../../text-blocks'
import { parseChapter } from '../book/parse-chapter'

export interface EpubChapter {
  id: string
  /** Its path in the zip. */
  href: string
  xml: string
  /** The texts of its blocks, some of which are empty because they need no translation. */
  paragraphs: string[]
  /** How many of them translations of earlier versions have. */
  earlierCount: number
}

export function readEpubChapter(source: Pick<EpubChapter, 'id' | 'href' | 'xml'>): EpubChapter {
  const { body } = parseChapter(source.xml)
  const paragraphs = findTextBlocks(body).map(blockText)
  return { ...source, paragraphs, earlierCount: findEarlierBlocks(body).length }
}

/** Returns the stored translation of each block, an empty one where none is needed, and undefined where it is missing. */
export function findKnownTexts(
  { paragraphs, earlierCount }: EpubChapter,
  stored: string[],
): (string | undefined)[] {
  const isUsable = stored.length === paragraphs.length || stored.length === earlierCount
  return paragraphs.map((text, position) => text && ((isUsable && stored[position]) || undefined))
}
