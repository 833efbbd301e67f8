// Parses and writes a glossary text, which has one term a line.
import { isRecord, textOf } from '../../../base/values'

export interface GlossaryEntry {
  source: string
  target: string
  note: string
}

/** Parses a glossary text, or a list of lines and records. A repeated pair keeps its first place and its last note. */
export function normalizeGlossaryEntries(input: unknown): GlossaryEntry[] {
  const items: unknown = typeof input === 'string' ? input.split('\n') : input
  if (!Array.isArray(items)) return []
  const entries = new Map<string, GlossaryEntry>()
  for (const item of items) {
    const [source, target, note = ''] = cellsOf(item)
    if (source && target) entries.set(`${source}__${target}`, { source, target, note })
  }
  return [...entries.values()]
}

/** Appends the entries that the text doesn't contain yet. The lines of the user stay as they were typed. */
export function mergeGlossaryText(text: string, entries: GlossaryEntry[]): string {
  const existing = new Set(normalizeGlossaryEntries(text).map(toLine))
  const added = entries.map(toLine).filter((line) => !existing.has(line))
  return [text.trimEnd(), ...added].filter(Boolean).join('\n')
}

const toLine = ({ source, target }: GlossaryEntry) => `${source} => ${target}`

function cellsOf(item: unknown): string[] {
  if (typeof item === 'string') return splitGlossaryLine(item).map(normalizeGlossaryCell).filter(Boolean)
  if (!isRecord(item)) return []
  return [
    item.source ?? item.term ?? item.origin,
    item.target ?? item.translation ?? item.translatedText,
    item.note ?? item.reason ?? item.description,
  ].map(normalizeGlossaryCell)
}

function splitGlossaryLine(text: string): string[] {
  const line = text.trim()
  const arrow = ['=>', '->'].find((mark) => line.includes(mark))
  if (arrow) return [line.slice(0, line.indexOf(arrow)), line.slice(line.indexOf(arrow) + arrow.length)]
  const separator = ['\t', '|', ','].find((mark) => line.includes(mark))
  return separator ? line.split(separator) : [line]
}

const normalizeGlossaryCell = (value: unknown) => textOf(value || '')
