// Types for reading a book, and for writing a changed copy of it. Every `href` is a decoded path from the root of the
// zip file.

export interface ParsedEpub {
  /** The chapters that could be read, in reading order. `order` is the index in `spine`. */
  chapters: { id: string; title: string; href: string; content: string; order: number }[]
  toc: EpubTocEntry[]
  metadata: { title: string; creator: string; language: string; publisher: string }
  spine: { id: string; href: string }[]
}

export interface EpubTocEntry {
  id: string
  title: string
  /** Includes the fragment, if there is one. */
  href: string
  /** Begins at 0. */
  level: number
}

export interface ChangedChapter {
  href: string
  xml: string
}
