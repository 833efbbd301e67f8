import type { Section } from '@likecoin/epub-ts'

export interface Chapter {
  /** The id of the item in the package, by which translations are stored. */
  id: string
  /** The position in the spine. */
  index: number
  /** Normalised. Annotations and the reading position store it. */
  href: string
  /** The path in the zip. */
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
