import { countWhile } from '../count-while'
import type { TimeSpan } from './transcript'

/** Finds the cue for a time, with a binary search if the cues are sorted. Cues can overlap. */
export class CueTimeline<Cue extends TimeSpan> {
  readonly #cues: readonly Cue[]
  /** The latest end of the cues up to each index. Undefined when the cues aren't sorted by their start. */
  readonly #latestEnds: number[] | undefined

  constructor(cues: readonly Cue[]) {
    this.#cues = cues
    const latestEnds: number[] = []
    let latestEnd = 0
    for (const [index, { start, end }] of cues.entries()) {
      if (start < (cues[index - 1]?.start ?? 0)) return
      latestEnd = Math.max(latestEnd, end)
      latestEnds.push(latestEnd)
    }
    this.#latestEnds = latestEnds
  }

  /** The index of the first cue in the list with start ≤ time < end, or -1. */
  indexAt(seconds: number): number {
    const ends = this.#latestEnds
    const contains = ({ start, end }: TimeSpan) => start <= seconds && seconds < end
    if (!ends) return this.#cues.findIndex(contains)
    // Both `start` and the latest end only grow, so the first cue that has not ended is the first that can fit.
    const index = countWhile(ends.length, (index) => (ends[index] as number) <= seconds)
    const first = this.#cues[index]
    return first && contains(first) ? index : -1
  }

  at(seconds: number): Cue | undefined {
    return this.#cues[this.indexAt(seconds)]
  }
}
