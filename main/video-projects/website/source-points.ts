import { uniq } from 'es-toolkit'
import { splitSentences, truncateText } from '../text'
import type { WebsiteContent } from './website-content'

const MAX_POINTS = 8

export interface SourcePoints {
  /** The main points of the source. Never empty. */
  points: string[]
  /** Quotations and paragraphs that support the points. Never empty. */
  evidence: string[]
}

export function extractSourcePoints(content: WebsiteContent): SourcePoints {
  const { url, title, description, headings, bullets, quotes, paragraphs } = content
  const sentences = splitSentences(content.text)
  const topics = headings.filter((heading) => heading.toLowerCase() !== title.toLowerCase())
  // Order is priority: with three topics and five bullets, the eight places are taken and no
  // sentence gets in.
  const points = pick([...topics, ...bullets, ...sentences], 150)
  const evidence = pick([...quotes, ...paragraphs, ...sentences], 220)
  return {
    points: points.length
      ? points
      : [
          description || `The page at ${url} is the source for this explainer.`,
          'Review the page and refine this generated storyboard in Studio.',
          'Use check and render when the composition is ready.',
        ],
    evidence: evidence.length ? evidence : [description || `Source URL: ${url}`],
  }
}

/**
 * Shortens before removing duplicates, so texts that become equal when cut count once. Empty ones
 * take no place.
 */
const pick = (texts: string[], maxChars: number): string[] =>
  uniq(texts.map((text) => truncateText(text, maxChars)).filter(Boolean)).slice(0, MAX_POINTS)
