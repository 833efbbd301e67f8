import type { Classify } from '../../common/types'

const KINDS: [RegExp, Classify][] = [
  [/\.(?:jpe?g|png|gif|bmp|webp|svg)$/i, 'image'],
  [/\.pdf$/i, 'pdf'],
  [/\.(?:docx|epub|md|txt|json)$/i, 'document'],
]

/** Returns how the chat reads a file from outside the library, or undefined for an unsupported file. */
export const chatKindOf = (name: string): Classify | undefined =>
  KINDS.find(([ending]) => ending.test(name))?.[1]
