import type { ContextPayload } from '../../../../bridge/ai'

/** Shortens the payload by the least important thing that is still in it. */
export type Reduction = (payload: ContextPayload) => ContextPayload

/** Headings and blank lines between the parts. */
const LAYOUT_CHARS = 200

/**
 * The host writes the passages last, so only they can be cut, and they keep a third of the room. What is too long even
 * after all reductions gets more room: everything that is asked about has to reach the model.
 */
export function fitPayload(payload: ContextPayload, maxChars: number, reductions: Reduction[] = []) {
  const hitChars = payload.retrievalChunks?.length ? Math.ceil(maxChars / 3) : 0
  let fitted = payload
  for (const reduce of reductions) {
    if (countChars(fitted) + hitChars <= maxChars) break
    fitted = reduce(fitted)
  }
  return { payload: fitted, maxChars: Math.max(maxChars, countChars(fitted) + hitChars) }
}

export const countChars = ({ retrievalChunks: _, ...rest }: ContextPayload): number =>
  JSON.stringify(rest).length + LAYOUT_CHARS
