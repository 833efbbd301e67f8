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

/** Adds entries to a glossary text and rewrites all of its lines. Notes and lines that hold no entry are dropped. */
export const mergeGlossaryText = (text: string, entries: GlossaryEntry[]): string =>
  glossaryEntriesToText([...normalizeGlossaryEntries(text), ...entries])

const glossaryEntriesToText = (entries: GlossaryEntry[]) =>
  entries.map(({ source, target }) => `${source} => ${target}`).join('\n')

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
