/*
 * Runs `resolve` under the `newer` rule on small three-way merges, each with a common version
 * given. A row's file name selects how the content is divided: by field, by message, by cue or by
 * paragraph. Each row checks two results together, the merged value and what `resolve` has added
 * to the list of lost versions.
 */
import { expect, test } from 'vitest'
import { createStrategy } from './strategies'

/**
 * Cues carry no id, so they are matched by position, and a list whose length differs from the
 * common one is chosen whole.
 */
const cues = (...texts: string[]) => texts.map((text) => ({ text }))
const message = (messageId: string) => ({ messageId, content: messageId })

// After the title and file name come the common, local, remote and expected versions, then the
// side that loses something. Where a choice is needed between versions without a time, the local
// one is expected, since `newer` takes the remote one only if its time is greater.
test.each<[string, string, object, object, object, object, ('local' | 'remote')?]>([
  [
    'a mark gets the colour of one side and the comment of the other',
    'annotations.json',
    { color: 'red', comments: [], image: 'red', dateModified: '2024-01-01' },
    { color: 'blue', comments: [], image: 'blue', dateModified: '2024-01-02' },
    { color: 'red', comments: [{ id: 'c' }], image: 'red', dateModified: '2024-01-03' },
    { color: 'blue', comments: [{ id: 'c' }], image: 'blue', dateModified: '2024-01-03' },
  ],
  [
    'of a colour that both have changed, the newer one stays',
    'annotations.json',
    { color: 'red', image: 'red' },
    { color: 'blue', image: 'blue', dateModified: '2024-01-02' },
    { color: 'green', image: 'green', dateModified: '2024-01-03' },
    { color: 'green', dateModified: '2024-01-03' },
    'local',
  ],
  [
    'a mark loses the tag that one side has removed, and gets the one that the other has added',
    'annotations.json',
    { tags: ['old', 'removed'] },
    { tags: ['old'] },
    { tags: ['old', 'removed', 'added'] },
    { tags: ['old', 'added'] },
  ],
  [
    'a chat keeps new messages of both sides, and removed ones stay removed',
    'conversations.json',
    { chatMessages: ['a', 'b'].map(message) },
    { chatMessages: ['b', 'here'].map(message) },
    { chatMessages: ['a', 'b', 'there'].map(message) },
    { chatMessages: ['b', 'there', 'here'].map(message) },
  ],
  [
    'a text that no editor has written is not divided',
    'content.json',
    { type: 'doc', content: [null] },
    { type: 'doc', content: [{ type: 'paragraph', attrs: null }] },
    { type: 'doc', content: [] },
    { type: 'doc', content: [{ type: 'paragraph', attrs: null }] },
    'remote',
  ],
  [
    'corrections of different cues are all kept',
    'transcriptInfo.json',
    cues('a', 'b', 'c'),
    cues('here', 'b', 'here'),
    cues('a', 'there', 'there'),
    cues('here', 'there', 'here'),
    'remote',
  ],
  [
    'translated cues are kept too',
    'translates.json',
    ['en', cues('a', 'b')],
    ['en', cues('here', 'b')],
    ['en', cues('a', 'there')],
    ['en', cues('here', 'there')],
  ],
  [
    'split cues are not mixed with others',
    'transcriptInfo.json',
    cues('a b', 'c'),
    cues('a', 'b', 'c'),
    cues('a b', 'there'),
    cues('a', 'b', 'c'),
    'remote',
  ],
])('with a known common version, %s', (_, name, base, local, remote, expected, loser) => {
  const lost: unknown[] = []
  expect(createStrategy('newer', name).resolve(local, remote, base, lost)).toEqual(expected)
  // The losing version is noted once and whole: of three cues only the last conflicts, yet the
  // entire remote list is expected here.
  expect(lost).toEqual(loser ? [{ local, remote }[loser]] : [])
})
