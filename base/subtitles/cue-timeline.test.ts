/*
 * Checks which cue index CueTimeline returns for given times, with sorted, overlapping, unsorted
 * and empty lists.
 */
import { expect, test } from 'vitest'
import { CueTimeline } from './cue-timeline'

const cues = (...times: [number, number][]) => times.map(([start, end]) => ({ start, end, text: `${start}` }))

test.each([
  [
    'ordered cues with a gap',
    cues([1, 3], [3, 4], [6, 8]),
    { 0: -1, 1: 0, 2.99: 0, 3: 1, 5: -1, 7: 2, 8: -1 },
  ],
  ['overlapping cues', cues([0, 10], [2, 3], [4, 12], [5, 6]), { 2.5: 0, 5.5: 0, 10: 2, 12: -1 }],
  ['cues in disorder', cues([5, 9], [1, 6]), { 1: 1, 5: 0, 7: 0 }],
  ['no cues', [], { 1: -1 }],
])('%s are found by their time', (_, list, expected) => {
  const timeline = new CueTimeline(list)
  // Object keys are strings, so the unary plus restores the number; comparing pairs makes a
  // failure show its time.
  for (const [time, index] of Object.entries(expected))
    expect([time, timeline.indexAt(+time)]).toEqual([time, index])
})
