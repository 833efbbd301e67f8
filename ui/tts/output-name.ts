// Chooses the name of the finished audio document.
import { cutText } from '../../base/cut-text'
import { sanitizeOutputFileName } from '../common/file-names'

const MAX_NAME_CHARS = 48
/** The pattern matches no ending in "Dr. Smith" and "Lecture 1.2". */
const EXTENSION = /\.[a-z][a-z\d]{0,7}$/i

interface NameSources {
  /** With or without an extension. */
  typedName?: string
  /** The name of the imported file, without its extension. */
  sourceName?: string
  text: string
}

export function buildAutoTTSFileName({ typedName = '', sourceName = '', text }: NameSources): string {
  return (
    sanitizeOutputFileName(stripFileExtension(typedName)) ||
    sanitizeOutputFileName(sourceName) ||
    wholeWordsIn(firstNameIn(text), MAX_NAME_CHARS) ||
    `tts-${new Date().toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')}`
  )
}

export const stripFileExtension = (name: string) => name.trim().replace(EXTENSION, '').trim()

/** Returns the first line that can serve as a name, without splitting a whole book into lines. */
function firstNameIn(text: string): string {
  for (const [line] of text.matchAll(/[^\r\n]+/g)) {
    const name = sanitizeOutputFileName(line.slice(0, 10 * MAX_NAME_CHARS))
    if (name) return name
  }
  return ''
}

/** Cuts a text behind the last word that fits. A single longer word is cut itself. */
function wholeWordsIn(text: string, maxChars: number): string {
  if (text.length <= maxChars) return text
  const words = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)
  const end = words.containing(maxChars)?.index ?? 0
  return text.slice(0, end).replace(/[^\p{L}\p{N}\p{M}]+$/u, '') || cutText(text, maxChars).trim()
}
