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

/** Cuts the text into paragraphs. Each takes over the id and the speaker of the previous one at the same position. */
export function buildDubbingParagraphs(
  text: string,
  before: readonly TTSParagraph[],
  speakerKeys: readonly SpeakerKey[],
): TTSParagraph[] {
  return splitDubbingSegments(text).map((segment, index) => {
    const { id, speakerKey } = before[index] ?? createParagraph()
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
