// Translation services now and then damage the Markdown of a text, and readers would see its signs.
import { chunk } from 'es-toolkit'

/** Full-width brackets, or blanks between the words of a link and its address. */
const DAMAGED_LINK = /\]\s*[(（]\s*((?:https?:|mailto:)[^\s()（）]+)\s*[)）]/g
/** Asterisks, and what they have no meaning in. */
const ASTERISKS = /(`[^`]+`|\$[^$]+\$|\\.|\*+)/s

/** Returns the translation with its links and emphasis in valid Markdown. Emphasis that can't be mended is removed. */
export function mendMarkdown(translation: string, source: string): string {
  const text = source.includes('](') ? translation.replace(DAMAGED_LINK, ']($1)') : translation
  const parts = splitAtMarks(source)
  const isEmphasised = parts.length > 1 && arePaired(parts) && parts.every(isTight)
  return isEmphasised ? mendEmphasis(splitAtMarks(text)) : text
}

/** Returns the texts between the marks of emphasis, with these marks at the odd positions. */
function splitAtMarks(text: string): string[] {
  const parts = ['']
  for (const part of text.split(ASTERISKS)) {
    if (part.startsWith('*')) parts.push(part, '')
    else parts[parts.length - 1] += part
  }
  return parts
}

const arePaired = (parts: readonly string[]) =>
  parts.length % 4 === 1 && parts.every((mark, at) => at % 4 !== 1 || mark === parts[at + 2])

/** Emphasised words have no blanks at their edges. */
const isTight = (part: string, at: number) => at % 4 !== 2 || (part !== '' && part === part.trim())

function mendEmphasis(parts: readonly string[]): string {
  if (!arePaired(parts)) return parts.filter((_, at) => at % 2 === 0).join('')
  return chunk(parts, 4)
    .map(([text = '', mark = '', part = '']) => {
      const words = part.trim()
      return text + (words ? part.replace(words, () => mark + words + mark) : part)
    })
    .join('')
}
