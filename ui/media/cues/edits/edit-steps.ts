// The undo steps of a file: its lists since the baseline, from the oldest to the newest. The current step is found by
// comparing the file's present lists, so a failed and reverted save needs no special handling.
import type { MediaLists } from '../../session/media-subtitle-session'

const MAX_UNDO_STEPS = 50

/** Adds a step and drops the steps that could be redone. */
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
