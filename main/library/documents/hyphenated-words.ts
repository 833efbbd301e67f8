import { jointBetween, type Vocabulary, wholeWordsOf } from '../../../base/line-joint'

/** A caption or a note, which may also follow such a line, hardly ever begins with a lower-case letter. */
const [LAST_HYPHEN, END_OF_WORD] = [/[\p{Pd}\u00ad]$/u, /^\p{Ll}/u]

/** Joins the words of a PDF's pages that are divided between two lines, at the end of the first one. */
export function joinHyphenatedWords(pages: readonly string[]): string[] {
  const linesOfPages = pages.map((page) => page.split('\n'))
  const vocabulary = new Set<string>()
  for (const lines of linesOfPages)
    for (const line of lines) for (const word of wholeWordsOf(line)) vocabulary.add(word)
  return linesOfPages.map((lines) => joinLines(lines, vocabulary))
}

function joinLines(lines: readonly string[], vocabulary: Vocabulary): string {
  let text = ''
  let endsWord = false
  for (const [index, line] of lines.entries()) {
    const next = lines[index + 1] ?? ''
    const isDivided = LAST_HYPHEN.test(line) && END_OF_WORD.test(next)
    const joint = isDivided ? jointBetween(line, next, vocabulary) : 'blank'
    const shown = endsWord ? line.replace(/\s+/, '\n') : line
    text += joint === 'dropHyphen' ? shown.slice(0, -1) : shown
    endsWord = joint !== 'blank'
    if (!endsWord && index < lines.length - 1) text += '\n'
  }
  return text
}
