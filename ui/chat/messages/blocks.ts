const isListItem = (line: string) => /^\s*([-*+]|\d+[.)])(\s|$)/.test(line)

/** Shorter blocks are joined, because a block itself takes as long to draw as a hundred characters in it. */
const MIN_BLOCK_CHARS = 400

/**
 * Splits Markdown between its paragraphs, lists, tables and code blocks. Drawn one by one they look like the whole
 * text. But while an answer grows, only the last one must be drawn again, and of a long answer only those near the
 * view.
 */
export function splitBlocks(text: string, minLength = MIN_BLOCK_CHARS): string[] {
  if (/^ {0,3}\[[^\]]+\]:/m.test(text)) return [text] // definitions of links and footnotes apply to the whole text
  const blocks: string[][] = []
  let openFence = ''
  let isInFormula = false
  let isInList = false
  let isAfterGap = true
  let length = 0
  for (const line of text.split('\n')) {
    const isInside = openFence || isInFormula || (isInList && isListItem(line))
    if (isAfterGap && !isInside && /^\S/.test(line)) {
      if (length >= minLength || !blocks.length) {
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
