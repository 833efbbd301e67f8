// The undo steps of a file: its lists, from the oldest to the newest. The current step is found by comparing the file's
// present lists, so a failed and reverted save needs no special handling.
import type { MediaLists, MediaSubtitleSession } from '../../session/media-subtitle-session'

const MAX_UNDO_STEPS = 50

/** Lists that others have stored are not among the session's steps, which then start anew. */
export const stepsOf = ({
  steps,
  lists,
  replacedLists,
}: Pick<MediaSubtitleSession, 'steps' | 'lists' | 'replacedLists'>): readonly MediaLists[] =>
  placeOf(steps, lists) < 0 ? [...replacedLists, lists] : steps

/** Adds a step and drops the steps that could be redone. An undo or redo leads to a known step and adds none. */
export const addStep = (
  steps: readonly MediaLists[],
  present: MediaLists,
  next: MediaLists,
): readonly MediaLists[] =>
  placeOf(steps, next) < 0
    ? [...stepsBefore(steps, present), present, next].slice(-MAX_UNDO_STEPS - 1)
    : steps

export const stepsBefore = (steps: readonly MediaLists[], present: MediaLists): readonly MediaLists[] =>
  steps.slice(0, Math.max(0, placeOf(steps, present)))

export const stepBefore = (steps: readonly MediaLists[], present: MediaLists): MediaLists | undefined =>
  steps[placeOf(steps, present) - 1]

export function stepAfter(steps: readonly MediaLists[], present: MediaLists): MediaLists | undefined {
  const place = placeOf(steps, present)
  return place < 0 ? undefined : steps[place + 1]
}

const placeOf = (steps: readonly MediaLists[], { transcript, translates }: MediaLists): number =>
  steps.findIndex((step) => step.transcript === transcript && step.translates === translates)
