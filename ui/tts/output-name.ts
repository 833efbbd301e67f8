// The name of the finished document.
import { cutText } from '../../base/cut-text'
import { sanitizeOutputFileName } from '../common/file-names'

const MAX_NAME_CHARS = 48
/** "Dr. Smith" and "Lecture 1.2" have none. */
const EXTENSION = /\.[a-z][a-z\d]{0,7}$/i

interface NameSources {
  /** With or without an extension. */
  typedName?: string
  /** Of the imported file, without its extension. */
  sourceName?: string
  text: string
}

export function buildAutoTTSFileName({ typedName = '', sourceName = '', text }: NameSources): string {
  return (
    sanitizeOutputFileName(stripFileExtension(typedName)) ||
    sanitizeOutputFileName(sourceName) ||
    cutText(firstNameIn(text), MAX_NAME_CHARS).trim() ||
    `tts-${new Date().toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')}`
  )
}

export const stripFileExtension = (name: string) => name.trim().replace(EXTENSION, '').trim()

/** A book is not split into all its lines for the first one. */
function firstNameIn(text: string): string {
  for (const [line] of text.matchAll(/[^\r\n]+/g)) {
    const name = sanitizeOutputFileName(line.slice(0, 10 * MAX_NAME_CHARS))
    if (name) return name
  }
  return ''
}
