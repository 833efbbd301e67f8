import type { Section } from '@likecoin/epub-ts'

export interface Chapter {
  /** Of its item in the package; stored translations use it. */
  id: string
  /** In the spine. */
  index: number
  /** Normalised; marks and the reading position use it. */
  href: string
  /** In the zip. */
  path: string
  /** False for a chapter that only links lead to, such as the notes. */
  isLinear: boolean
  isFixedLayout: boolean
  section: Section
}

export interface ChapterTarget {
  chapter: Chapter
  fragment?: string
  cfi?: string
}
