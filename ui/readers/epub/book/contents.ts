// The table of contents as the reader shows it.
import type { NavItem } from '@likecoin/epub-ts'
import { collapseSpace } from '../../../../base/cut-text'
import type { ChapterTarget } from './chapter'

export interface TocEntry {
  label: string
  /** Missing for a mere heading, and for an entry that leads to no chapter. */
  target?: ChapterTarget
  subitems: TocEntry[]
}

const COVER_LABEL = /\bcover\b|封面|表紙/i
const CONTENTS_LABEL = /\b(contents?|toc)\b|目[录錄次]/i
/** As in "3.1 Parts", "Chapter 3", "IV. Outlook" or "第三章". */
const OWN_NUMBER = /^(\p{L}+ ?)?\d|^[IVX]+\.|^第.{1,4}[章节節回]/u

export function buildContents(
  items: NavItem[],
  findTarget: (href: string) => ChapterTarget | undefined,
): TocEntry[] {
  const toEntry = ({ label, href, subitems = [] }: NavItem): TocEntry => ({
    label: collapseSpace(label),
    target: findTarget(href),
    subitems: subitems.map(toEntry),
  })
  return items.map(toEntry).filter(({ label }) => !COVER_LABEL.test(label))
}

/** Where a book opens for the first time: at its first entry, unless that is a printed table of contents. */
export function firstTarget([first, second]: TocEntry[]): ChapterTarget | undefined {
  return (first && second && CONTENTS_LABEL.test(first.label) ? second : first)?.target
}

/** The menu has room for two levels. When all lies below one entry, as the title of the book, that one takes none of them. */
export function menuEntries(contents: TocEntry[]): TocEntry[] {
  const [root, ...others] = contents
  const hasThirdLevel = root?.subitems.some(({ subitems }) => subitems.length > 0)
  return root && !others.length && hasThirdLevel ? [{ ...root, subitems: [] }, ...root.subitems] : contents
}

/** Whether the book counts these entries itself, so that a second number would only confuse. */
export const haveNumbers = (entries: TocEntry[]) => entries.some(({ label }) => OWN_NUMBER.test(label))

/** The last of the two shown levels whose place the reader has reached. */
export const lastPassedEntry = (contents: TocEntry[], hasReached: (target: ChapterTarget) => boolean) =>
  contents
    .flatMap((entry) => [entry, ...entry.subitems])
    .filter(({ target }) => target && hasReached(target))
    .sort((a, b) => (a.target?.chapter.index ?? 0) - (b.target?.chapter.index ?? 0))
    .at(-1)
