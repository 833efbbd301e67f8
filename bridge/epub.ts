// What the host reads out of a book, and writes into a copy of it. Every `href` is a decoded path from the zip's root.

export interface ParsedEpub {
  /** Those of the reading order that could be read; `order` is the index in `spine`. */
  chapters: { id: string; title: string; href: string; content: string; order: number }[]
  toc: EpubTocEntry[]
  metadata: { title: string; creator: string; language: string; publisher: string }
  spine: { id: string; href: string }[]
}

export interface EpubTocEntry {
  id: string
  title: string
  /** With its fragment, if it has one. */
  href: string
  /** From 0. */
  level: number
}

export interface ChangedChapter {
  href: string
  xml: string
}
