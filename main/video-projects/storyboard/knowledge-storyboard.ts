// Builds the storyboard for a question about documents without AI. It is also used when the AI fails.
import { uniq } from 'es-toolkit'
import { textOf } from '../../../base/values'
import type { BriefContext, KnowledgeBriefRequest } from '../../../bridge/video-projects'
import { firstText, truncateText } from '../text'
import { detailLines, finishScenes } from './finish-scenes'
import { videoDurationSeconds } from './scene-timing'
import { sourceDisplayName } from './source-name'
import type { Storyboard } from './storyboard'

/**
 * A brief has no web page behind it, so this constant fills both `sourceUrl` and `source.url`.
 */
export const KNOWLEDGE_URL = 'sivu://knowledge-brief'

type Excerpt = Pick<BriefContext, 'fileId' | 'fileName' | 'text'> & { locator?: string }

/**
 * Blank excerpts are dropped before anything is counted or picked, so a context that holds only
 * spaces can't push the hits aside.
 */
const hasText = ({ text }: Excerpt) => textOf(text) !== ''

/**
 * Lays out five fixed scenes and hands them to `finishScenes` with a callback that builds
 * additional ones. Texts mostly prefer document contexts, then retrieval hits, then a fixed
 * sentence or `scope`, so a request with nothing but a query still gives a complete storyboard.
 */
export function buildFallbackKnowledgeStoryboard(
  { query, files = [], documentContexts = [], retrievalHits = [], stylePrompt = '' }: KnowledgeBriefRequest,
  sceneCount: number,
): Storyboard {
  const question = truncateText(firstText(query, 'Knowledge brief'), 120)
  // The uncut lists are kept because `scope` and the takeaway count them. With eight usable
  // contexts, five can be quoted, but the takeaway still says 8.
  const allContexts = documentContexts.filter(hasText)
  const allHits = retrievalHits.filter(hasText)
  const contexts = allContexts.slice(0, 5)
  const hits = allHits.slice(0, 6)
  // Duplicates are removed after naming, so two files with the same display name appear once here,
  // while `files.length` counts both.
  const names = uniq(files.map(sourceDisplayName)).slice(0, 4)
  const hasContexts = contexts.length > 0
  const scope = describeScope(files.length, allContexts, allHits)

  const cut = (limit: number, ...texts: unknown[]) => truncateText(firstText(...texts), limit)
  // A slice past the end gives an empty string, which lets the `||` chains below move on to the
  // next choice. With two contexts, `contextLines(2, 2)` is empty and the hits take over.
  const contextLines = (start: number, count: number) => excerptLines(contexts.slice(start, start + count))
  const hitLines = (start: number, count: number) => excerptLines(hits.slice(start, start + count))

  // The fallbacks are staggered so that neighbouring scenes repeat each other only when material
  // is scarce. With no context and three hits, the main answer speaks the first hit and the
  // evidence scene the second. With a single hit, both speak that one, and the evidence detail
  // reaches it through `hitLines(0, 2)`.
  const scenes = [
    {
      id: 'question',
      title: question,
      voiceover: cut(210, `This brief answers the question using selected local sources: ${question}`),
      visual: 'Question card and selected source scope.',
      detail: names.join('\n') || 'No source names available',
    },
    {
      id: 'main-answer',
      title: cut(82, contexts[0]?.text, hits[0]?.text, 'Main answer'),
      voiceover: cut(
        230,
        contexts[0]?.text,
        hits[0]?.text,
        'The available document context is limited. Review the selected sources and refine the question.',
      ),
      visual: hasContexts ? 'Primary long-document evidence card.' : 'Primary retrieved evidence card.',
      detail: contextLines(0, 2) || hitLines(0, 3) || 'No document context returned.',
    },
    {
      id: 'supporting-evidence',
      title: 'Evidence',
      voiceover: cut(230, contexts[1]?.text, hits[1]?.text, hits[0]?.text, scope),
      visual: hasContexts
        ? 'Selected document excerpts and synthesis cues.'
        : 'Ranked excerpts with citations.',
      detail: contextLines(2, 2) || hitLines(2, 3) || hitLines(0, 2) || scope,
    },
    {
      id: 'source-map',
      title: 'Source Map',
      voiceover:
        'The brief keeps each claim tied to a source name and locator so the storyboard can be checked against the original material.',
      visual: 'Citation map grouped by document.',
      detail: hits.length
        ? detailLines(hits.slice(0, 4).map((hit) => truncateText(placeOf(hit, hit.fileId), 90)))
        : names.join('\n'),
    },
    {
      id: 'takeaway',
      title: 'Takeaway',
      voiceover: cut(190, hits[0]?.text, scope),
      visual: 'Final conclusion and source count.',
      detail: `${allContexts.length || allHits.length} context items\n${files.length} selected sources`,
    },
  ]
  // Taken once, so that the storyboard and its `source` carry the same time.
  const fetchedAt = new Date().toISOString()
  // The source holds contexts or hits, not a mixture, and without the length limits of the scenes.
  const texts = (hasContexts ? contexts : hits).map(({ text }) => textOf(text))
  return {
    sourceUrl: KNOWLEDGE_URL,
    sourceTitle: question,
    sourceDescription: scope,
    fetchedAt,
    durationSeconds: videoDurationSeconds(sceneCount),
    format: '16:9',
    scenes: finishScenes(scenes, sceneCount, (position) => ({
      id: `source-point-${position + 1}`,
      title: cut(82, contexts[position]?.fileName, hits[position]?.fileName, `Source point ${position + 1}`),
      voiceover: cut(230, contexts[position]?.text, hits[position]?.text, scope),
      visual: 'Additional evidence scene.',
      detail: contextLines(position, 1) || hitLines(position, 1) || scope,
    })),
    stylePrompt,
    source: {
      url: KNOWLEDGE_URL,
      title: question,
      description: scope,
      text: texts.join('\n\n'),
      headings: [question],
      paragraphs: texts,
      bullets: names,
      quotes: texts.slice(0, 4),
      imageUrls: [],
      fetchedAt,
    },
  }
}

/**
 * The order of the checks matters: contexts outrank hits, and the number of files is mentioned
 * only when there is neither.
 */
function describeScope(fileCount: number, contexts: Excerpt[], hits: Excerpt[]): string {
  const sources = (count: number) => `${count} selected source${count === 1 ? '' : 's'}`
  if (contexts.length) return `Based on direct long-document context from ${sources(contexts.length)}.`
  if (!hits.length) return `Based on ${sources(fileCount)}.`
  // Several hits can come from one document: hits from a, a and b are 3 excerpts from 2 sources.
  const fileIds = uniq(hits.map(({ fileId }) => fileId))
  return `Based on ${hits.length} retrieved excerpts from ${fileIds.length} sources.`
}

/**
 * The limit of 118 includes the place, so a long file name leaves less room for the text.
 * `truncateText` also turns line breaks into spaces, which keeps each excerpt on one line.
 */
const excerptLines = (excerpts: Excerpt[]): string =>
  excerpts
    .map((excerpt) => truncateText(`${placeOf(excerpt, 'Source')}: ${textOf(excerpt.text)}`, 118))
    .join('\n')

/**
 * The caller decides what replaces a missing file name: excerpts use "Source", the source map uses
 * the file's id. An empty locator is filtered out, so no separator is left dangling.
 */
const placeOf = ({ fileName, locator }: Excerpt, unnamed: unknown): string =>
  [firstText(fileName, unnamed), textOf(locator)].filter(Boolean).join(' · ')
