// The table of contents as the reader displays it.
import type { NavItem } from '@likecoin/epub-ts'
import { collapseSpace } from '../../../../base/cut-text'
import type { ChapterTarget } from './chapter'

export interface TocEntry {
  label: string
  /** Undefined for a heading without a link, and for an entry that leads to no chapter. */
  target?: ChapterTarget
  subitems: TocEntry[]
}

const COVER_LABEL = /\bcover\b|封面|表紙/i
const CONTENTS_LABEL = /\b(contents?|toc)\b|目[录錄次]/i
/** Matches entries such as "3.1 Parts", "Chapter 3", "IV. Outlook" and "第三章". */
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

/**
 * Returns the place where a book opens for the first time: its first entry, unless that is a printed table of contents.
 */
export function firstTarget([first, second]: TocEntry[]): ChapterTarget | undefined {
  return (first && second && CONTENTS_LABEL.test(first.label) ? second : first)?.target
}

/**
 * The menu shows only two levels. If everything is below a single entry, such as the title of the book, that entry does
 * not use up one of them.
 */
export function menuEntries(contents: TocEntry[]): TocEntry[] {
  const [root, ...others] = contents
  const hasThirdLevel = root?.subitems.some(({ subitems }) => subitems.length > 0)
  return root && !others.length && hasThirdLevel ? [{ ...root, subitems: [] }, ...root.subitems] : contents
}

/** Returns whether the entries contain numbers of their own, so that the menu must not add others. */
export const haveNumbers = (entries: TocEntry[]) => entries.some(({ label }) => OWN_NUMBER.test(label))

/** Returns the last displayed entry whose place the user has reached. */
export const lastPassedEntry = (contents: TocEntry[], hasReached: (target: ChapterTarget) => boolean) =>
  contents
    .flatMap((entry) => [entry, ...entry.subitems])
    .filter(({ target }) => target && hasReached(target))
    .sort((a, b) => (a.target?.chapter.index ?? 0) - (b.target?.chapter.index ?? 0))
    .at(-1)
