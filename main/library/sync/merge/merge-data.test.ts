/*
 * Runs a table of merges for which no earlier agreement is known. `layoutOf` picks a layout from
 * the path and contents of a row, `toVersion` divides both sides by it, and `mergeData` joins them
 * with the strategy for the row's rule. As the base is empty, a part that both sides have in
 * different versions is a conflict, so the expected values show what the strategies choose.
 */
import { expect, test } from 'vitest'
import type { ConflictStrategy } from '../../../../bridge/records'
import { toVersion } from './digests'
import { contentNameOf, layoutOf } from './layout'
import { mergeData } from './merge-data'
import { createStrategy } from './strategies'

/**
 * Takes a single digit, since the 0 before it is fixed: `day(2)` gives 2024-01-02T08:00:00Z.
 */
const day = (number: number) => `2024-01-0${number}T08:00:00Z`
/**
 * The id is the same in each call, so the marks of both sides meet as one record, whose tags and
 * comments have to be joined.
 */
const mark = (text: string, date: number, more: object) => [
  { id: 'm', text, dateModified: day(date), ...more },
]
const chat = (name: string, date: number, chatMessages: unknown[]) => ({
  chatId: 'c',
  name,
  updateTime: day(date),
  chatMessages,
})
const message = (messageId: string, more = {}) => ({ messageId, ...more })
/**
 * Both have the same key, other content and no date, so under "newer" neither is later and the
 * local one has to stay.
 */
const [here, there] = [
  { id: 1, side: 'here' },
  { id: 1, side: 'there' },
]

// The columns are name, path, rule, local, remote and expected content. With "remote", the local
// ids 2, 1 and the remote id 1 give the order 1, 2, because the keys of the leading side come
// first.
test.each<[string, string, ConflictStrategy, unknown, unknown, unknown]>([
  [
    'the later date wins',
    'a/x.json',
    'newer',
    [{ id: 1, dateModified: day(2) }],
    [{ id: 1, dateModified: day(3) }, { id: 2 }],
    [{ id: 1, dateModified: day(3) }, { id: 2 }],
  ],
  ['equal dates keep the local record', 'a/x.json', 'newer', [here], [there], [here]],
  ['"remote" leads with its records', 'a/x.json', 'remote', [{ id: 2 }, here], [there], [there, { id: 2 }]],
  ['"local" adds only new ones', 'a/x.json', 'local', [here], [{ id: 2 }, there], [here, { id: 2 }]],
  ['a missing side gives the other', 'a/x.json', 'local', null, [there], [there]],
  [
    'a record of the index is one whole',
    'file.json',
    'remote',
    [{ fileId: 'a', tags: [] }],
    [{ fileId: 'a' }],
    [{ fileId: 'a' }],
  ],
  [
    'tags go by their uuid',
    'tags.json',
    'newer',
    [{ uuid: 'a' }],
    [{ uuid: 'b' }],
    [{ uuid: 'a' }, { uuid: 'b' }],
  ],
  [
    'pairs go by their first entry',
    'a/translates.json',
    'remote',
    [
      ['a', 1],
      ['b', 1],
    ],
    [['a', 2]],
    [
      ['a', 2],
      ['b', 1],
    ],
  ],
  [
    'a history is a union by content',
    'a/translate-history.json',
    'local',
    [{ a: 1, b: 2 }, 'w', 'w'],
    [{ b: 2, a: 1 }, 'v'],
    [{ a: 1, b: 2 }, 'w', 'w', 'v'],
  ],
  ['a transcript is one whole', 'a/transcriptInfo.json', 'remote', [{ id: 1 }, { id: 2 }], [there], [there]],
  [
    'the newer wiki wins',
    'wiki-data/w.json',
    'newer',
    { updatedAt: 9 },
    { updatedAt: 10 },
    { updatedAt: 10 },
  ],
  [
    'a chat keeps the messages of both, and the answer that was complete',
    'a.pdf.conversations.json',
    'newer',
    [chat('Here', 1, [message('asked'), message('answered'), message('asked here')])],
    [
      chat('There', 2, [
        message('asked'),
        message('answered', { isUnfinished: true }),
        message('asked there'),
      ]),
    ],
    [
      chat('There', 2, [
        message('asked'),
        message('answered'),
        message('asked there'),
        message('asked here'),
      ]),
    ],
  ],
  [
    'an annotation keeps the comments and tags of both',
    'a.pdf.annotations.json',
    'local',
    mark('here', 1, { tags: ['b'], comments: [{ id: 1, dateCreated: day(1) }] }),
    mark('there', 2, { tags: ['a', 'b'], comments: [{ id: 2 }, { id: 1, dateModified: day(2) }] }),
    mark('here', 1, { tags: ['b', 'a'], comments: [{ id: 1, dateModified: day(2) }, { id: 2 }] }),
  ],
  [
    'settings keep their values and join their lists',
    'setting.json',
    'newer',
    { a: { list: ['b', { c: 1 }], text: 'here' } },
    { a: { list: ['a', 'b', { c: 1 }], text: 'there', more: 1 }, b: { c: 1 } },
    { a: { list: ['b', { c: 1 }, 'a'], text: 'here' }, b: { c: 1 } },
  ],
  [
    'settings take the values of "remote"',
    'setting.json',
    'remote',
    { text: 'here', own: 1 },
    { text: 'there', more: 1 },
    { text: 'there', own: 1, more: 1 },
  ],
])('without a ledger %s', async (_, path, rule, localContent, remoteContent, expected) => {
  // A missing side is null and has to be dropped here. Otherwise `layoutOf` would find a content
  // that is no list and treat the file as one whole.
  const layout = layoutOf(path, [localContent, remoteContent].filter(Boolean))
  const [local, remote] = await Promise.all([
    toVersion(localContent, layout),
    toVersion(remoteContent, layout),
  ])
  // Taken after `toVersion`, so a difference at the end comes from the merge itself.
  const inputs = JSON.stringify([localContent, remoteContent])
  expect(
    mergeData({ local, remote, base: new Map() }, layout, createStrategy(rule, contentNameOf(path))),
  ).toEqual(expected)
  expect(JSON.stringify([localContent, remoteContent])).toBe(inputs)
})
