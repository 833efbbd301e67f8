import { cutText } from '../../../base/cut-text'

export const hasSpeech = (text: string): boolean => /[\p{L}\p{N}]/u.test(text)

/** From the best place for a cut to the worst. A piece ends with the match. */
const BOUNDARIES = [/[.!?…؟।]["'”’)\]]*\s|[。！？][」』”’）]*|\n\s*\n/g, /[,;:،]\s|[，、；：\n]/g, /\s/g]

/** Cuts at the last sentence end that fits, else at a clause or a word. Pieces with nothing to speak are left out. */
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
