// Parses the Markdown of a page into an introduction and a flat list of sections.
import { cutText } from '../../../base/cut-text'
import { normalizeLine, stripLeadingMarks, stripMarkdown } from './plain-text'
import { extractMarkdownTables, hasMarkdownTable, stripMarkdownTables, type WikiSectionTable } from './tables'

export interface ParsedWikiPage {
  intro: string
  sections: WikiPageSection[]
  /** The section on how to use the page. It is also one of `sections`. */
  usageSection?: WikiPageSection
}

export interface WikiPageSection {
  /** The id of the section's HTML element. */
  readonly id: string
  readonly title: string
  readonly content: string
  /** The `content` without its tables. */
  readonly bodyContent: string
  readonly preview: string
  readonly bulletItems: string[]
  readonly numberedItems: string[]
  readonly checklistItems: WikiChecklistItem[]
  readonly hasTable: boolean
  readonly tables: WikiSectionTable[]
}

export interface WikiChecklistItem {
  checked: boolean
  text: string
}

const USAGE_TITLE = '这页怎么用'

const HEADING = /^#{2,4}\s+(.+)$/
const BULLET = /^[-*+]\s+(.+)$/
const NUMBERED = /^\d+\.\s+(.+)$/
const CHECKLIST = /^[-*+]\s+\[([ xX])\]\s+(.+)$/
const RULE_OR_SEPARATOR = /^:?-{3,}/

const MAX_PREVIEW_LINES = 3
const MAX_PREVIEW_CHARS = 180

export function parseWikiPageMarkdown(markdown = ''): ParsedWikiPage {
  const text = markdown.replaceAll('\r\n', '\n').trim()
  const introLines: string[] = []
  const drafts: { title: string; lines: string[] }[] = []
  for (const line of text.split('\n').map(normalizeLine)) {
    const title = HEADING.exec(line.trim())?.[1]
    if (title) drafts.push({ title, lines: [] })
    else (drafts.at(-1)?.lines ?? introLines).push(line)
  }
  const sections = drafts.map(({ title, lines }, index) => buildSection(index + 1, title, lines))
  return {
    intro: introLines.join('\n').trim(),
    sections,
    usageSection: sections.find(({ title }) => title.includes(USAGE_TITLE)),
  }
}

export const buildSection = (position: number, title: string, lines: string[]): WikiPageSection =>
  new Section(`wiki-section-${position}`, title, lines.join('\n').trim())

/** Parses its content only on access, since a page may have thousands of sections of which few are visible. */
class Section implements WikiPageSection {
  constructor(
    readonly id: string,
    readonly title: string,
    readonly content: string,
  ) {}

  get bodyContent() {
    return stripMarkdownTables(this.content)
  }

  get preview() {
    return buildPreview(this.#text)
  }

  get bulletItems() {
    return buildItems(this.#text, BULLET)
  }

  get numberedItems() {
    return buildItems(this.#text, NUMBERED)
  }

  get checklistItems() {
    return buildChecklistItems(this.#text)
  }

  get hasTable() {
    return hasMarkdownTable(this.content)
  }

  get tables() {
    return extractMarkdownTables(this.content)
  }

  get #text() {
    return this.bodyContent || this.content
  }
}

/** Returns the beginning of the running text, without lists and tables. */
export function buildPreview(text: string): string {
  const lines = trimmedLines(text)
    .filter((line) => !BULLET.test(line) && !NUMBERED.test(line))
    .filter((line) => !line.startsWith('|') && !RULE_OR_SEPARATOR.test(line))
    .slice(0, MAX_PREVIEW_LINES)
  return cutText(stripMarkdown(lines.map(stripLeadingMarks).join(' ')), MAX_PREVIEW_CHARS)
}

/** Returns the texts of the lines that match `shape`. */
export const buildItems = (text: string, shape: RegExp): string[] =>
  trimmedLines(text).flatMap((line) => stripMarkdown(shape.exec(line)?.[1] ?? '') || [])

export const buildChecklistItems = (text: string): WikiChecklistItem[] =>
  trimmedLines(text).flatMap((line) => {
    const [, mark, item = ''] = CHECKLIST.exec(line) ?? []
    const plain = stripMarkdown(item)
    return plain ? { checked: mark !== ' ', text: plain } : []
  })

/**
 * Splits off a text that follows its list without an empty line, as the question of a generated practice page does.
 * Markdown would treat it as a part of the last item.
 */
export function splitLeadingList(text: string): { list: string; rest: string } {
  const lines = text.split('\n')
  const end = lines.findIndex((line) => !BULLET.test(line.trim()) && !NUMBERED.test(line.trim()))
  const isWholeList = end < 0
  return {
    list: (isWholeList ? lines : lines.slice(0, end)).join('\n'),
    rest: isWholeList ? '' : lines.slice(end).join('\n').trim(),
  }
}

const trimmedLines = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
