const isListItem = (line: string) => /^\s*([-*+]|\d+[.)])(\s|$)/.test(line)

/** A block costs as much by itself as a hundred characters in it. */
const LEAST_LENGTH = 400

/**
 * Cuts Markdown between its paragraphs, lists, tables and code blocks. Drawn one by one they look like the whole text,
 * but while an answer grows only the last one has to be drawn again, and of a long one only what is near the view.
 */
export function splitBlocks(text: string, leastLength = LEAST_LENGTH): string[] {
  if (/^ {0,3}\[[^\]]+\]:/m.test(text)) return [text] // definitions of links and footnotes count for the whole text
  const blocks: string[][] = []
  let openFence = ''
  let isInFormula = false
  let isInList = false
  let isAfterGap = true
  let length = 0
  for (const line of text.split('\n')) {
    const isInside = openFence || isInFormula || (isInList && isListItem(line))
    if (isAfterGap && !isInside && /^\S/.test(line)) {
      if (length >= leastLength || !blocks.length) {
        blocks.push([])
        length = 0
      }
      isInList = false
    }
    length += line.length
    const fence = /^ {0,3}(`{3,}|~{3,})/.exec(line)?.[1] ?? ''
    if (openFence) {
      const closes = fence[0] === openFence[0] && fence.length >= openFence.length && line.trim() === fence
      if (closes) openFence = ''
    } else if (fence) openFence = fence
    else if ((line.match(/\$\$/g)?.length ?? 0) % 2) isInFormula = !isInFormula
    if (!openFence && isListItem(line)) isInList = true
    if (!blocks.length) blocks.push([])
    blocks.at(-1)?.push(line)
    isAfterGap = !line.trim()
  }
  return blocks.map((lines) => lines.join('\n'))
}
