// The paragraphs of a dubbing and who reads them.
import { generatepid } from '../../common/ids'
import type { SpeakerKey } from '../speakers'
import { splitDubbingSegments } from './segments'

/** Replaced with every change, never changed in place. */
export interface TTSParagraph {
  id: string
  text: string
  /** Chosen by hand. The others are read in turn. */
  speakerKey?: SpeakerKey
}

export const createParagraph = (text = ''): TTSParagraph => ({ id: generatepid(), text })

/** A paragraph takes over the id and the speaker of the one that stood at its place before. */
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
