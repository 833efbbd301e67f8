/*
 * Feeds plugin reports of different shapes to the normalizer, each row pinning down one rule of
 * precedence, such as a numeric code that beats the stage word or a nested figure that beats a
 * flat one.
 */
import { expect, test } from 'vitest'
import { normalizeParseProgress } from './parse-progress'

test.each([
  [{}, { progress: 0, percentage: 0, statusCode: 1, stage: 'loading' }],
  [
    { stage: ' Polling ', page: 4 },
    { statusCode: 2, type: 2, stage: 'parsing', parseStage: 'parsing', page: 4 },
  ],
  [
    { statusCode: 3, stage: 'polling' },
    { statusCode: 3, stage: 'generating' },
  ],
  [{ type: '2', stage: 'completed' }, { statusCode: 2 }],
  [{ type: 'page', stage: 'downloading' }, { type: 3 }],
  [{ stage: 'processing', state: 'running' }, { statusCode: 1 }],
  [{ stage: 'other', state: 'Running' }, { statusCode: 2 }],
  [
    { progress: { percent: '40', state: 'completed' }, percentage: 7 },
    { progress: 40, percentage: 7, type: 3 },
  ],
  [
    { progress: null, fileProgress: 12, percent: 99 },
    { progress: 12, percentage: 12 },
  ],
])('the report %j reaches the window as %j', (report, expected) => {
  // The match is partial, because the result also carries the report's own fields and the stage
  // under several names.
  expect(normalizeParseProgress(report)).toMatchObject(expected)
})
