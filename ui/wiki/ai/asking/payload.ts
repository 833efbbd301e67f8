import type { ContextPayload } from '../../../../bridge/ai'

/** Removes the least important part that the payload still has. */
export type Reduction = (payload: ContextPayload) => ContextPayload

/** The length of the headings and blank lines between the parts. */
const LAYOUT_CHARS = 200

/**
 * Shortens the payload to fit into `maxChars`. The host writes the passages last, so only they can be truncated, and
 * they keep a third of the space. A payload that is too long even after all reductions gets more space, since
 * everything in the question has to reach the model.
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
