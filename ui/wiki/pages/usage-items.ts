import { uniq } from 'es-toolkit'
import { stripMarkdown } from './plain-text'
import type { WikiPageSection } from './sections'

const MAX_USAGE_ITEMS = 4
const MAX_SUMMARY_SENTENCES = 2

/** Returns the hints on how to use a page: those of its own section, followed by the page's summary. */
export function buildUsageItems(summary?: string, usageSection?: WikiPageSection): string[] {
  const sectionItems = usageSection
    ? [...allItems(usageSection), ...splitSentences(usageSection.preview)].slice(0, MAX_USAGE_ITEMS)
    : []
  const sentences = splitSentences(stripMarkdown(summary ?? '')).slice(0, MAX_SUMMARY_SENTENCES)
  return uniq([...sectionItems, ...sentences]).slice(0, MAX_USAGE_ITEMS)
}

const allItems = ({ checklistItems, bulletItems, numberedItems }: WikiPageSection) => [
  ...checklistItems.map(({ text }) => text),
  ...bulletItems,
  ...numberedItems,
]

const splitSentences = (text: string) =>
  text
    .split(/[。；;]/)
    .map((sentence) => sentence.trim())
    .filter(Boolean)
