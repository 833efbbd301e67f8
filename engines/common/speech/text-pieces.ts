import { cutText } from '../../../base/cut-text'
import { hasSpeech } from '../../../base/has-speech'

/** Places for a cut, from the best to the worst. A piece ends after the match. */
const BOUNDARIES = [/[.!?…؟।]["'”’)\]]*\s|[。！？][」』”’）]*|\n\s*\n/g, /[,;:،]\s|[，、；：\n]/g, /\s/g]

/**
 * Cuts after the last sentence that fits, or else after a clause or a word. Pieces without anything to speak are left
 * out.
 */
export function cutIntoPieces(text: string, maxChars: number): string[] {
  const pieces: string[] = []
  let rest = text.trim()
  while (rest) {
    const piece = rest.length <= maxChars ? rest : upToBoundary(cutText(rest, maxChars))
    pieces.push(piece.trim())
    rest = rest.slice(piece.length).trimStart()
  }
  return pieces.filter(hasSpeech)
}

function upToBoundary(text: string): string {
  for (const boundary of BOUNDARIES) {
    const last = [...text.matchAll(boundary)].at(-1)
    if (last) return text.slice(0, last.index + last[0].length)
  }
  return text
}
