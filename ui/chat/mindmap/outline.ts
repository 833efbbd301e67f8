// Finds the mind maps in answers: outlines in Markdown inside code fences.

const LABELS = new Set(['mindmap', 'markmap', 'map'])
const MIND_MAP_FENCE = /```(?:mindmap|markmap|map)[\s\S]*?```/i
const MARKDOWN_FENCE = /```(?:markdown|md)\s*([\s\S]*?)```/gi
const ANY_FENCE = /```([\w-]*)\s*([\s\S]*?)```/g
const HEADING = /^(#{1,6})\s+(.+)$/
const LIST_ITEM = /^(\s*(?:[-*+]|\d+\.)\s+)(.+)$/

export interface AnswerPart {
  kind: 'markdown' | 'mindmap'
  body: string
}

export function looksLikeMindMapMarkdown(text: string): boolean {
  if (MIND_MAP_FENCE.test(text)) return true
  return [...text.matchAll(MARKDOWN_FENCE)].some(([, body = '']) => looksLikeMindMapTree(body))
}

/** Whether the text has one topic with at least two branches, and something below them. */
export function looksLikeMindMapTree(text: string): boolean {
  const lines = normalizeMindMapMarkdown(text).split('\n')
  const count = (pattern: RegExp) => lines.filter((line) => pattern.test(line)).length
  const hasLeaves = count(/^#{3,4}\s/) >= 1 || count(LIST_ITEM) >= 2
  return count(/^#\s/) === 1 && count(/^##\s/) >= 2 && hasLeaves
}

/** Returns the mind maps of an answer and the text around them, in their order. */
export function partitionMindMapMarkdown(text: string): AnswerPart[] {
  const parts: AnswerPart[] = []
  const add = (kind: AnswerPart['kind'], body: string) => {
    if (kind === 'mindmap' || body.trim()) parts.push({ kind, body: body.trim() })
  }
  let end = 0
  for (const { 0: fence, 1: label = '', 2: body = '', index } of text.matchAll(ANY_FENCE)) {
    const name = label.toLowerCase()
    const isOutline = (name === 'markdown' || name === 'md') && looksLikeMindMapTree(body)
    if (!LABELS.has(name) && !isOutline) continue
    add('markdown', text.slice(end, index))
    add('mindmap', body)
    end = index + fence.length
  }
  add('markdown', text.slice(end))
  return parts
}

/** Turns an outline into headings and list items, each short enough for a node. */
export function normalizeMindMapMarkdown(text: string): string {
  const lines = text.split(/\r?\n/)
  // Text before the first heading is not part of the map.
  const firstHeading = lines.findIndex((line) => HEADING.test(line.trim()))
  const isPartOfMap = (index: number) => index > firstHeading // true for all lines when there is no heading
  return lines
    .flatMap((line, index) => {
      const heading = HEADING.exec(line.trim())
      if (heading) return `${heading[1]} ${heading[2]?.replace(/\s+/g, ' ').trim()}`
      const item = LIST_ITEM.exec(line)
      if (item) return splitMindMapNarrative(`${item[2]}`).map((segment) => item[1] + segment)
      if (!line.trim()) return ''
      return isPartOfMap(index) ? splitMindMapNarrative(line).map((segment) => `- ${segment}`) : []
    })
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** Splits a text into sentences, and into clauses when a sentence is too long. */
export function splitMindMapNarrative(text: string): string[] {
  const line = text.replace(/\s+/g, ' ').trim()
  if (!line) return []
  const hanCount = line.match(/[\u3400-\u9fff]/g)?.length ?? 0
  const limit = hanCount >= Math.ceil(line.length / 3) ? 32 : 72
  const cut = (parts: string[], marks: RegExp) =>
    parts.flatMap((part) => part.split(marks)).flatMap((part) => part.trim() || [])
  const sentences = cut([line], /[。！？!?；;]+/)
  const isLong = sentences.some(({ length }) => length > limit)
  const segments = isLong ? cut(sentences, /[，、,:：]+/) : sentences
  return segments.length ? segments : [line]
}
