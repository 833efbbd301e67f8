/*
 * Tests what `makeHarmless` takes out of chats, covers, tasks and voices. Each call passes a file
 * name, which selects the cleaner, then a foreign list and this computer's own version of that
 * list. An outside path or web address survives only when the own version names it too. Some cases
 * compare with `toBe`, because `makeFilesHarmless` rewrites a file only when it gets back another
 * object.
 */
import { expect, test } from 'vitest'
import { makeHarmless } from './foreign-records'

const outside = { fileId: 'external-1', fileName: 'key', path: '/home/me/key', workspaceId: '' }
const ofLibrary = { fileId: 'a', fileName: 'A', path: '/pdf/a/a.pdf', workspaceId: 'w' }
const chat = (...files: object[]) => [
  {
    chatId: 'c',
    contexts: files,
    chatMessages: [{ role: 'user', contextFiles: files, contextItems: files }],
  },
]
const cover = 'https://stranger.example/seen.png'

test('chats keep their documents, and of other files only those that this computer has attached itself', () => {
  const { path: _, ...left } = { ...outside, isOnOtherComputer: true }
  const foreign = chat(outside, ofLibrary)
  // "a.pdf.conversations.json" is matched by the ending that starts with a dot, the others by the
  // one that starts with a slash. Upper case must make no difference.
  for (const name of [
    'conversations.json',
    'pdf/a/conversations.json',
    'a.pdf.conversations.json',
    'chatList.json',
    'Conversations.JSON',
    'pdf/a/Conversations.json',
  ])
    expect(makeHarmless(name, foreign, undefined)).toEqual(chat(left, ofLibrary))
  expect(makeHarmless('conversations.json', foreign, chat(outside))).toBe(foreign)
  expect(makeHarmless('conversations.json', chat(ofLibrary), [])).toEqual(chat(ofLibrary))
})

// A relative path counts as outside too, and a workspace id must be a string: undefined and the
// number 0 both fail the `typeof` check.
test.each([{ path: '../../key' }, { path: 'key', workspaceId: undefined }, { workspaceId: 0 }])(
  'an attachment with %j counts as a file from outside the library',
  (fields) => {
    const { path: _, ...left } = { ...outside, ...fields, isOnOtherComputer: true }
    expect(makeHarmless('conversations.json', chat({ ...outside, ...fields }), undefined)).toEqual(chat(left))
  },
)

test.each<[string, (coverUrl?: string) => unknown[]]>([
  ['file.json', (coverUrl) => [{ fileId: 'a', coverUrl }]],
  [
    'trash.json',
    (coverUrl) => [
      { id: 'a', icon: coverUrl, originalData: { coverUrl }, files: [{ fileId: 'b', coverUrl }] },
    ],
  ],
  ['batchTasks.json', (coverUrl) => [['a', { coverUrl, fileData: { coverUrl } }]]],
])('covers in %s lie in the library, or are those that this computer has already', (name, list) => {
  // `toEqual` treats an undefined field like a missing one, so this fits both a dropped `coverUrl`
  // and an `icon` that is set to undefined.
  expect(makeHarmless(name, list(cover), undefined)).toEqual(list())
  for (const [own, present] of [
    [cover, list(cover)],
    ['/media/a/cover.png', []],
  ] as const) {
    const content = list(own)
    expect(makeHarmless(name, content, present)).toBe(content)
  }
})

test('a task names no file outside the library, unless this computer has started it', () => {
  const { path: _, ...left } = { ...outside, isOnOtherComputer: true }
  // Tasks are stored as pairs of a key and a record, of which only the record is cleaned.
  const task = (fileData: object) => [['a', { taskType: 'transcript', fileData }]]
  expect(makeHarmless('batchTasks.json', task(outside), undefined)).toEqual(task(left))
  for (const [file, present] of [
    [outside, task(outside)],
    [ofLibrary, []],
  ] as const)
    expect(makeHarmless('batchTasks.json', task(file), present)).toEqual(task(file))
})

test('a voice names no recording outside the folder of voices', () => {
  const voice = { id: 'a', fileName: 'a.wav', filePath: '/home/me/private.wav' }
  const clean = (present: object[]) => makeHarmless('tts/voice-assets/manifest.json', [voice], present)
  expect(clean([])).toEqual([{ id: 'a', fileName: 'a.wav' }])
  expect(clean([voice])).toEqual([voice])
})
