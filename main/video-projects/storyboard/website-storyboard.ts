// Builds the storyboard for a website without AI. It is also used when the AI fails.
import { firstText, truncateText } from '../text'
import { extractSourcePoints } from '../website/source-points'
import type { WebsiteContent } from '../website/website-content'
import { detailLines, finishScenes } from './finish-scenes'
import { videoDurationSeconds } from './scene-timing'
import type { Storyboard } from './storyboard'

/**
 * Works from an already fetched page, including one whose fetch failed. Five fixed scenes are
 * filled from the page's points and evidence, then `finishScenes` fits them to `sceneCount`,
 * calling back for more scenes when five are too few.
 */
export function buildFallbackWebsiteStoryboard(
  url: string,
  stylePrompt: string,
  sceneCount: number,
  source: WebsiteContent,
): Storyboard {
  // Both lists can be shorter than the indices used below. A missing entry is `undefined`, which
  // `cut` passes over in favour of its next argument.
  const { points, evidence } = extractSourcePoints(source)
  const title = source.title || 'Website explainer'
  // Can't be empty, because the last choice is a fixed sentence. Each voiceover below ends its
  // list of choices with this text, so no scene is left without words to speak.
  const description = firstText(
    source.description,
    evidence[0],
    'A source-grounded overview generated from the target URL.',
  )
  const cut = (limit: number, ...texts: (string | undefined)[]) => truncateText(firstText(...texts), limit)
  // The limit applies to each line, not to the detail as a whole.
  const lines = (limit: number, ...texts: (string | undefined)[]) =>
    detailLines(texts.map((text) => cut(limit, text)))

  // The scenes take different entries so that they don't repeat each other: points 0 to 2 belong
  // to the key points, 3 to the evidence title, 4 and 5 to the implications and 6 to the takeaway.
  // A page with a single piece of evidence makes the second and third scenes speak the same
  // sentence.
  const scenes = [
    {
      id: 'hook',
      title: cut(82, title),
      voiceover: cut(190, description),
      visual: 'Source title, URL, and editorial framing.',
      detail: cut(120, source.url),
    },
    {
      id: 'key-points',
      title: cut(82, points[0], 'Key idea'),
      voiceover: cut(220, evidence[0], description),
      visual: 'Three-point layout with source-grounded callouts.',
      detail: lines(86, ...points.slice(0, 3)),
    },
    {
      id: 'evidence',
      title: cut(82, points[3], 'What supports it'),
      voiceover: cut(220, evidence[1], evidence[0], description),
      visual: 'Evidence excerpt and interpretation.',
      detail: lines(110, ...evidence.slice(1, 3)),
    },
    {
      id: 'implications',
      title: cut(82, points[4], 'Why it matters'),
      voiceover: cut(220, evidence[3], points[1], description),
      visual: 'Implication map with two takeaways.',
      detail: lines(96, ...points.slice(4, 6)),
    },
    {
      id: 'wrap',
      title: 'Takeaway',
      voiceover: cut(180, points[6], description),
      visual: 'Final source card and memorable takeaway.',
      detail: cut(120, source.url),
    },
  ]
  // `fetchedAt` is the time of the fetch, not of this call, and `fetchError` is present only when
  // the fetch failed. For seven scenes the callback gets positions 5 and 6, giving `point-6` and
  // `point-7` with the entries at those indices.
  return {
    sourceUrl: url,
    sourceTitle: title,
    sourceDescription: description,
    fetchedAt: source.fetchedAt,
    ...(source.fetchError && { fetchError: source.fetchError }),
    durationSeconds: videoDurationSeconds(sceneCount),
    format: '16:9',
    scenes: finishScenes(scenes, sceneCount, (position) => ({
      id: `point-${position + 1}`,
      title: cut(82, points[position], `Source point ${position + 1}`),
      voiceover: cut(220, evidence[position], points[position], description),
      visual: 'Additional source-grounded scene.',
      detail: lines(96, points[position], evidence[position]),
    })),
    stylePrompt,
    source,
  }
}
