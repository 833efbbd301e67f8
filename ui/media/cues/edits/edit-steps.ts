// The states of a file's lists since its baseline, from the oldest to the newest. Where the file stands among them is
// found by its present lists, so a save that fails and is taken back needs no care.
import type { MediaLists } from '../../session/media-subtitle-session'

const MAX_UNDO_STEPS = 50

/** Whatever could be redone is gone after a new step. */
export const addStep = (
  steps: readonly MediaLists[],
  present: MediaLists,
  next: MediaLists,
): readonly MediaLists[] =>
  [...steps.slice(0, Math.max(0, placeOf(steps, present))), present, next].slice(-MAX_UNDO_STEPS - 1)

export const stepBefore = (steps: readonly MediaLists[], present: MediaLists): MediaLists | undefined =>
  steps[placeOf(steps, present) - 1]

export function stepAfter(steps: readonly MediaLists[], present: MediaLists): MediaLists | undefined {
  const place = placeOf(steps, present)
  return place < 0 ? undefined : steps[place + 1]
}

const placeOf = (steps: readonly MediaLists[], { transcript, translates }: MediaLists): number =>
  steps.findIndex((step) => step.transcript === transcript && step.translates === translates)
