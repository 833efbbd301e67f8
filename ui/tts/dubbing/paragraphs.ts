// The paragraphs of a dubbing and the speakers who read them.
import { generatepid } from '../../common/ids'
import type { SpeakerKey } from '../speakers'
import { splitDubbingSegments } from './segments'

/** Replaced with every change, never changed in place. */
export interface TTSParagraph {
  id: string
  text: string
  /** Set when the user has chosen the speaker. Other paragraphs are assigned in turn. */
  speakerKey?: SpeakerKey
}

export const createParagraph = (text = ''): TTSParagraph => ({ id: generatepid(), text })

/**
 * Cuts the text into paragraphs. Each takes over the id and the speaker of the earlier one with the same text. One whose
 * text is new takes over those of the one that stood at its place, unless that one is still there.
 */
export function buildDubbingParagraphs(
  text: string,
  before: readonly TTSParagraph[],
  speakerKeys: readonly SpeakerKey[],
): TTSParagraph[] {
  const segments = splitDubbingSegments(text)
  const texts = new Set(segments)
  // From the last to the first, so that `pop` finds the first of thousands of equal lines at once.
  const places = new Map(before.map((paragraph) => [paragraph.text.trim(), [] as number[]]))
  for (let place = before.length - 1; place >= 0; place--)
    places.get(before[place]?.text.trim() ?? '')?.push(place)
  let next = 0
  return segments.map((segment) => {
    const isNextKept = texts.has(before[next]?.text.trim() ?? '')
    const place = places.get(segment)?.pop() ?? (isNextKept ? -1 : next)
    const { id, speakerKey } = before[place] ?? createParagraph()
    if (before[place]) next = place + 1
    return { id, text: segment, ...(speakerKey && speakerKeys.includes(speakerKey) && { speakerKey }) }
  })
}

export function getParagraphSpeakerKey(
  { speakerKey }: TTSParagraph,
  position: number,
  speakerKeys: readonly SpeakerKey[],
): SpeakerKey {
  if (speakerKey && speakerKeys.includes(speakerKey)) return speakerKey
  return speakerKeys[position % speakerKeys.length] ?? 'speaker1'
}

export const isSpoken = ({ text }: TTSParagraph) => /\S/.test(text)
