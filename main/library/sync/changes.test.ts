// Checks which changes a sync keeps, and on which sides.
import { once } from 'node:events'
import { rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ConflictStrategy, SyncConfig, SyncProgressEvent } from '../../../bridge/records'
import { readSetting, storeSettings, userDataFolder } from '../../host'
import { lockPath } from '../../host/store/place-file'
import { ownUserData } from '../../host/testing/own-user-data'
import { dropLedgers, stateFiles } from './state-files'
import { documentRecord, Folder, trashEntry } from './testing/folder'
import { account } from './testing/servers'
import { twoLibraries } from './testing/two-libraries'

ownUserData()
/**
 * Each test takes the libraries, the server folder and the relay from this object in its own body;
 * only the two sync functions are taken out once for the whole file.
 */
const peers = twoLibraries('apache')
const { sync, trySync } = peers

/**
 * For tests whose expected result is the same under all three strategies, because the merge needs
 * no winner there.
 */
const RULES: ConflictStrategy[] = ['newer', 'local', 'remote']
const [x, y] = [documentRecord('x'), documentRecord('y')]

/**
 * Gives both libraries and the server the same state, so that later edits count as changes against
 * a known earlier version. A has to sync first, since B can only fetch what A has uploaded.
 */
async function startEqual(files: Record<string, unknown>) {
  peers.a.write(files)
  await sync(peers.a)
  await sync(peers.b)
}

async function syncAround(more?: Partial<SyncConfig>) {
  const { a, b, remote } = peers
  // A sends its changes, B merges them with its own and sends the result, and A fetches that.
  // Without A's second turn, B's changes would never reach A and the comparisons below would fail.
  for (const library of [a, b, a]) await sync(library, more)
  expect(b.contents()).toEqual(a.contents())
  expect(remote.contents()).toEqual(a.contents())
}

test.each(RULES)(
  'what only one side has changed wins under "%s", down to the field',
  async (conflictStrategy) => {
    const { a, b } = peers
    await startEqual({
      'file.json': [{ ...x, isFavorate: true }],
      'md/m/m.md': 'old',
      'tags.json': [{ uuid: 't', text: 'old' }],
    })
    // A sets one field and drops another, while B renames the same record. No field is changed
    // twice, so the result has A's `readTime`, B's name and no `isFavorate`: a removed field
    // counts as a change too.
    a.changeRecord('file.json', 'fileId', { fileId: 'x', readTime: 5, isFavorate: undefined })
    a.write({ 'tags.json': [{ uuid: 't', text: 'new' }] })
    b.changeRecord('file.json', 'fileId', { fileId: 'x', name: 'renamed' })
    b.write({ 'md/m/m.md': 'new' })
    await syncAround({ conflictStrategy })
    expect(a.list('file.json')).toEqual([{ ...x, name: 'renamed', readTime: 5 }])
    expect([a.text('md/m/m.md'), a.list('tags.json')[0]?.text]).toEqual(['new', 'new'])
    // Copies are put aside only for a version that loses. Here nothing is lost, so neither library
    // may have any.
    expect([...a.names(), ...b.names()].filter((name) => name.startsWith('.replaced'))).toEqual([])
  },
)

// A syncs first, so B is the one that meets the conflict: "local" then means B and "remote" means
// A. Under "newer" A wins, as its `updateTime` of 3 is later than B's 2.
test.each([
  ['newer', 'of A', 'of B'],
  ['local', 'of B', 'of A'],
  ['remote', 'of A', 'of B'],
] as const)(
  'when both have changed, "%s" decides and the loser is kept',
  async (conflictStrategy, winner, loser) => {
    const { a, b } = peers
    await startEqual({ 'noteData.json': [{ noteId: 'n', updateTime: 1 }], 'md/m/m.md': 'old' })
    a.write({ 'noteData.json': [{ noteId: 'n', title: 'of A', updateTime: 3 }], 'md/m/m.md': 'of A' })
    b.write({ 'noteData.json': [{ noteId: 'n', title: 'of B', updateTime: 2 }], 'md/m/m.md': 'of B' })
    await syncAround({ options: { conflictStrategy } })
    expect(a.list('noteData.json')).toMatchObject([{ title: winner }])
    // The loser is looked for in B, because that is where the two versions met. The markdown text
    // has no `updateTime`, and there B's version stays in all three rows, with A's put aside.
    expect(b.replaced('noteData.json')).toEqual([expect.stringContaining(loser)])
    expect([a.text('md/m/m.md'), ...b.replaced('md/m/m.md')]).toEqual(['of B', 'of A'])
  },
)

/**
 * An empty line becomes a paragraph without a `content` key, since spreading an empty string adds
 * nothing. `toText(['first', ''])` thus ends with a bare `{ type: 'paragraph' }`.
 */
const toText = (lines: string[]) => ({
  type: 'doc',
  content: lines.map((line) => ({
    type: 'paragraph',
    ...(line && { content: [{ type: 'text', text: line }] }),
  })),
})
/**
 * Puts one text into three places that have to merge alike: a field of a note record, a file in a
 * document's folder and a file beside a document in the root. Only the note carries a time.
 */
const textFiles = (updateTime: number, ...lines: string[]) => ({
  'noteData.json': [{ noteId: 'n', updateTime, content: toText(lines) }],
  'md/m/content.json': toText(lines),
  'root.md.content.json': toText(lines),
})

test.each(RULES)('of one text, the paragraphs that each side has changed stay under "%s"', async (rule) => {
  const { a, b } = peers
  await startEqual(textFiles(1, 'first', 'last'))
  // The second round checks that the merged text has become the new common version. In round 3 A
  // writes "first 3" and B "last 3"; in round 6 they start from that result and write "first 6"
  // and "last 6". Compared with the text from before round 3, both paragraphs would look changed
  // on both sides.
  for (const time of [3, 6]) {
    const old = time === 3 ? '' : ' 3'
    a.write(textFiles(time, `first ${time}`, `last${old}`))
    b.write(textFiles(time + 1, `first${old}`, `last ${time}`))
    await syncAround({ options: { conflictStrategy: rule } })
    const merged = toText([`first ${time}`, `last ${time}`])
    expect(a.list('noteData.json')).toMatchObject([{ content: merged }])
    expect(a.contents()).toMatchObject({ 'md/m/content.json': merged, 'root.md.content.json': merged })
  }
})

test.each(RULES)('a document keeps the tags that both computers have given it under "%s"', async (rule) => {
  const { a, b } = peers
  await startEqual({ 'file.json': [{ ...x, tags: [] }] })
  a.changeRecord('file.json', 'fileId', { fileId: 'x', tags: ['a'] })
  b.changeRecord('file.json', 'fileId', { fileId: 'x', tags: ['b'] })
  await syncAround({ options: { conflictStrategy: rule } })
  // B merges, so its own tag comes before the one from A. The order is compared too, and it has to
  // be the same under each strategy.
  expect(a.list('file.json')).toEqual([{ ...x, tags: ['b', 'a'] }])
})

// Both libraries have synced before, but without this file, so there is no earlier text that tells
// who changed what. The result still takes the first paragraph from A and the last from B.
test('what both computers have written into a file that each has opened for the first time stays', async () => {
  const { a, b } = peers
  await startEqual({})
  a.write({ 'md/m/content.json': toText(['first a', 'last']) })
  b.write({ 'md/m/content.json': toText(['first', 'last b']) })
  await syncAround()
  expect(a.contents()).toMatchObject({ 'md/m/content.json': toText(['first a', 'last b']) })
})

// The strategies are those that could undo the merge in the second run: "local" favours A's
// unmerged text on a push, and "remote" favours the server's unmerged text on a pull.
test.each([
  ['push', 'newer'],
  ['push', 'local'],
  ['pull', 'remote'],
] as const)('a text that a "%s" has merged under "%s" stays so', async (strategy, conflictStrategy) => {
  const { a, b, remote } = peers
  await startEqual(textFiles(1, 'first', 'last'))
  a.write(textFiles(3, 'first 3', 'last'))
  b.write(textFiles(4, 'first', 'last 4'))
  await sync(b)
  const target = strategy === 'push' ? remote : a
  // A push leaves A's own text unmerged and a pull leaves the server's, so the second run compares
  // a merged text with an unmerged one again. The merged note has the time 5, later than both 3
  // and 4, and has to keep it.
  for (const _ of [1, 2]) {
    await sync(a, { strategy, conflictStrategy })
    expect(target.contents()).toMatchObject(textFiles(5, 'first 3', 'last 4'))
  }
})

test.each([
  ['are only uploaded', 'push'],
  ['are only downloaded', 'pull'],
  ["can't be uploaded", 'both'],
] as const)(
  'words that two computers write into one empty line are not repeated when they %s',
  async (_, strategy) => {
    // The empty second paragraph gets "of b" from one side and "of a" from the other, and both are
    // kept, one below the other. A run that doesn't recognise its earlier result would add "of a"
    // once more.
    const { a, b, remote, relay } = peers
    await startEqual(textFiles(1, 'first', ''))
    a.write(textFiles(3, 'first', 'of a'))
    b.write(textFiles(4, 'first', 'of b'))
    await sync(b)
    const merged = { 'md/m/content.json': toText(['first', 'of b', 'of a']) }
    // With both directions on, the same half-finished state comes from a server that refuses to
    // move JSON files into place: A has the merged text, the server has not.
    if (strategy === 'both')
      relay.onRequest = (line) => (/^MOVE.*json/.test(line) ? { status: 507 } : undefined)
    for (const _ of [1, 2, 3]) {
      // With the refused uploads these runs may fail, so the outcome isn't checked here, only the
      // text that they leave. A push leaves it on the server, the other two in A.
      await trySync(a, { strategy })
      const { content } = (strategy === 'push' ? remote : a).list('noteData.json')[0] ?? {}
      expect(content).toEqual(merged['md/m/content.json'])
      expect((strategy === 'push' ? remote : a).contents()).toMatchObject(merged)
    }
    // Once uploads work again, a full round has to spread the merged text without adding either
    // line a second time.
    relay.reset()
    await syncAround()
    expect(a.contents()).toMatchObject(merged)
  },
)

test.each(RULES)(
  '"push" and "pull" write one side only, and never drop records under "%s"',
  async (conflictStrategy) => {
    const { a, b, remote } = peers
    a.write({ 'file.json': [x], 'a.md': 'a' })
    b.write({ 'file.json': [y], 'b.md': 'b' })
    // Neither library has both records at any time during the two pushes. The server ends up with
    // two only because the second push adds to the list instead of replacing it, and B's folder
    // must look as it did before.
    const before = b.contents()
    await sync(a, { strategy: 'push', conflictStrategy })
    await sync(b, { strategy: 'push', conflictStrategy })
    expect(b.contents()).toEqual(before)
    expect(remote.list('file.json')).toHaveLength(2)

    // A pull brings the record and the file that A lacks, but leaves an edit that the server
    // doesn't have yet. The server in turn keeps the old text, as a pull sends nothing.
    a.write({ 'a.md': 'not sent' })
    await sync(a, { strategy: 'pull', conflictStrategy })
    expect([a.list('file.json').length, a.text('b.md'), a.text('a.md'), remote.text('a.md')]).toEqual([
      2,
      'b',
      'not sent',
      'a',
    ])
  },
)

test('records name the workspace of this computer, which is no change', async () => {
  const { a, b, relay } = peers
  const folder = { folderId: 'f', workspaceId: 'first', worspacePath: a.path }
  const entry = { id: 'g', classify: 'folders', files: [y], folders: [{ ...folder, folderId: 'g' }] }
  await startEqual({
    'file.json': [x],
    'folder.json': [folder],
    'trash.json': [entry],
    'noteData.json': [{ noteId: 'n', workspaceId: 'first' }],
  })
  // Searches the raw text of B's files, so that an id or a path of A is also found deep inside the
  // trash entry, where a check of single fields could miss it.
  expect(
    b
      .names()
      .map((name) => b.text(name))
      .join(),
  ).not.toMatch(/first| A\.library/)
  expect(b.list('folder.json')).toEqual([{ folderId: 'f', workspaceId: 'second', worspacePath: b.path }])
  relay.reset()
  // Without its ledger B can't tell from an earlier sync that the lists are equal and has to
  // compare the records themselves. Their differing workspaces must not count as a difference, so
  // nothing is uploaded.
  await dropLedgers(b.path)
  await syncAround()
  expect(relay.requests.filter((line) => line.startsWith('PUT'))).toEqual([])
})

test('what was deleted returns, but the side that moved a document to or from the trash wins', async () => {
  const { a, b } = peers
  const z = documentRecord('z')
  await startEqual({ 'file.json': [x, z], 'trash.json': [trashEntry(y)], 'tags.json': [{ uuid: 't' }] })
  // A swaps x and y between list and trash, and deletes a tag. The moves hold, because the trash
  // records them. The tag has no such trace, so B's copy brings it back.
  a.write({ 'file.json': [y, z], 'trash.json': [trashEntry(x)], 'tags.json': [] })
  await syncAround()
  expect([b.list('file.json'), b.list('trash.json'), b.list('tags.json')]).toMatchObject([
    [{ fileId: 'y' }, { fileId: 'z' }],
    [{ id: 'x' }],
    [{ uuid: 't' }],
  ])
})

test('a document that another computer trashes in this library, while a sync stores its result, stays in the trash', async () => {
  const { a, b, pushes } = peers
  await startEqual({ 'file.json': [x, y] })
  b.changeRecord('file.json', 'fileId', { fileId: 'x', name: 'renamed' })
  await sync(b)

  // Emptied in place, since the relevant push would otherwise be found among those of the earlier
  // syncs and the wait below would end at once.
  pushes.length = 0
  const lock = lockPath(join(a.path, 'file.json'))
  // Takes the lock of `file.json` in another's name, which holds the sync up just before it stores
  // the merged list.
  writeFileSync(lock, 'elsewhere 1')
  // Not awaited, because it can't finish until the lock is removed below.
  const syncing = sync(a)
  await vi.waitFor(() => expect(JSON.stringify(pushes)).toContain('library:pause'))
  await wait(300) // The sync has merged the lists, and waits for the lock.
  // While the sync holds a merged list in which x is renamed, x moves to the trash on disk.
  // Storing that list as it is would name x in both places, so the sync has to take the new state
  // into account.
  a.write({ 'trash.json': [trashEntry(x)], 'file.json': [y] })
  rmSync(lock)
  await syncing
  expect([a.list('file.json'), a.list('trash.json')]).toMatchObject([[{ fileId: 'y' }], [{ id: 'x' }]])
  await syncAround()
  expect(b.list('trash.json')).toMatchObject([{ id: 'x' }])
})

test('a document that no list names stays where it is, and does not return after it was deleted for good', async () => {
  const { a, b, remote, relay } = peers
  const files = (id: string) => ({ [`pdf/${id}/${id}.pdf`]: id, [`pdf/${id}/metadata.json`]: { fileId: id } })
  a.write({ 'file.json': [x], ...files('x') })
  // Only the list fails to arrive. Its document is already on the server by then, which leaves a
  // file there that no list names.
  relay.onRequest = (line) => (/^(PUT|MOVE).*file\.json/.test(line) ? 'cutRequest' : undefined)
  expect(await trySync(a)).toMatchObject({ success: false })
  relay.reset()
  expect(remote.text('pdf/x/x.pdf')).toBe('x')

  rmSync(join(a.path, 'pdf/x'), { recursive: true })
  a.write({ 'file.json': [], ...files('y') }) // The host was killed before it could delete this one.
  // Three cases side by side: x is left on the server and named nowhere, y lies unlisted in A, and
  // z is named by B's trash only.
  b.write({ 'file.json': [], 'trash.json': [trashEntry(documentRecord('z'))], ...files('z') })
  // Not `syncAround`, because the libraries are meant to differ: y stays in A alone. The trash
  // counts as a list, so z reaches A, while x returns to neither.
  for (const library of [a, b, a]) await sync(library)
  expect([a, b].map((library) => library.names().filter((name) => name.endsWith('.pdf')))).toEqual([
    ['pdf/y/y.pdf', 'pdf/z/z.pdf'],
    ['pdf/z/z.pdf'],
  ])
})

test('names that are composed differently on the server are the same', async () => {
  const { a, b, remote, relay } = peers
  relay.composesNames = true
  // NFD splits a letter such as "ü" into "u" and a combining mark, while the server stores the
  // composed letter. The same name thus differs as a string on the two sides.
  const [picture, folder] = ['note/n/Grüße.png', 'Übung/한글.md'].map((name) => name.normalize('NFD'))
  a.write({ [picture as string]: 'old', [folder as string]: 'text' })
  await sync(a)
  expect(remote.names()).toContain('Übung/한글.md')
  a.write({ [picture as string]: 'new' })
  await sync(a)
  await sync(b)
  expect(b.text('note/n/Grüße.png')).toBe('new')
  b.write({ 'note/n/Grüße.png': 'newer' })
  await sync(b)
  await sync(a)
  // B's change has to arrive under the name that A already uses. Matching the strings as they are
  // would leave A with two pictures whose names look the same.
  expect([a.text(picture as string), a.names().filter((name) => name.endsWith('.png'))]).toEqual([
    'newer',
    [picture],
  ])

  relay.reset() // A server that takes names as they are finds the file only under its own name.
  a.write({ [picture as string]: 'newest' })
  await sync(a)
  expect(remote.text('note/n/Grüße.png')).toBe('newest')
})

test('translations of cues that were replaced stay away, while those of both sides stay', async () => {
  const { a, b } = peers
  const [oldCues, newCues] = [[{ text: 'old' }], [{ text: 'new' }, { text: 'cues' }]]
  const pair = (id: string, text: string) => [id, [{ text }]]
  const [transcript, original] = ['media/m/transcriptInfo.json', 'media/m/transcriptInfo.original.json']
  const translates = 'media/m/translates.json'
  await startEqual({ [transcript]: oldCues, [original]: oldCues, [translates]: [pair('de', 'alt')] })
  // The cues are replaced and their translations emptied. Unlike a deleted tag, the old
  // translation in B must not return, since it belongs to cues that are gone.
  a.write({ [transcript]: newCues, [original]: [], [translates]: [] })
  await syncAround()
  expect([b.list(transcript), b.list(original), b.list(translates)]).toEqual([newCues, [], []])

  a.write({ [translates]: [pair('de', 'neu')] })
  b.write({ [translates]: [pair('fr', 'neuf')] })
  await syncAround()
  // Compared as maps, because the order of the languages doesn't matter.
  expect(new Map(a.list(translates) as never)).toEqual(
    new Map([pair('de', 'neu'), pair('fr', 'neuf')] as never),
  )
})

test('translations go with their cues to the transcript that wins', async () => {
  const { a, b } = peers
  // Builds a cue from whole seconds. Both times have to be single digits, as they are put behind a
  // fixed zero.
  const cue = (from: number, to: number, text: string) => ({
    timestamps: { from: `00:00:0${from},000`, to: `00:00:0${to},000` },
    text,
  })
  const texts = (...items: string[]) => items.map((text) => ({ text }))
  const [transcript, translates] = ['media/m/transcriptInfo.json', 'media/m/translates.json']
  await startEqual({
    [transcript]: [
      ...[cue(0, 2, 'One. Two.'), cue(3, 4, 'Three.')],
      ...[cue(5, 6, 'Four.'), cue(6, 7, 'Five.')],
    ],
    [translates]: [['de', texts('Eins. Zwei.', 'Drei.', 'Vier.', 'Fünf.')]],
  })
  // A splits the first cue, changes the text of "Three." and moves the last two by one second.
  // "Four." now has the time 6 to 7 that "Five." had before, so a match by time alone would give
  // it the wrong translation.
  a.write({
    [transcript]: [
      ...[cue(0, 1, 'One.'), cue(1, 2, 'Two.'), cue(3, 4, 'Three!')],
      ...[cue(6, 7, 'Four.'), cue(7, 8, 'Five.')],
    ],
    [translates]: [['de', texts('Eins.', 'Zwei.', 'Drei!', 'Vier.', 'Fünf.')]],
  })
  b.write({
    [translates]: [
      ['de', texts('Eins. Zwei.', 'Drei.', 'VIER', 'Fünf.')],
      ['fr', texts('Un. Deux.', 'Trois.', 'Quatre.', 'Cinq.')],
    ],
  })
  await syncAround()
  // B's translations move to A's cues. "VIER" is found by the cue's text and "Drei." by its time,
  // as the text has changed. The halves of the split cue match nothing: German keeps A's "Eins."
  // and "Zwei.", and French, which A lacks, gets empty texts so that the positions still fit.
  expect(a.list(translates)).toEqual([
    ['de', texts('Eins.', 'Zwei.', 'Drei.', 'VIER', 'Fünf.')],
    ['fr', texts('', '', 'Trois.', 'Quatre.', 'Cinq.')],
  ])
})

// The libraries have never synced, so nothing tells whether the folder was trashed or restored
// last. It stays listed together with x. Document y was only in the folder's trash entry, so it
// gets an entry of its own when that one goes.
test('in doubt a folder stays listed, and nothing that was trashed with it vanishes', async () => {
  const { a, b } = peers
  const folder = { folderId: 'f', pid: '' }
  a.write({ 'trash.json': [{ id: 'f', classify: 'folders', folders: [folder], files: [x, y] }] })
  b.write({ 'folder.json': [folder], 'file.json': [x] })
  await syncAround()
  expect([a.list('folder.json'), a.list('file.json'), a.list('trash.json')]).toMatchObject([
    [folder],
    [{ fileId: 'x' }],
    [{ id: 'y', originalData: y }],
  ])
})

// Here an earlier sync shows that A has trashed the folder, so the trash wins. The new folder g
// would then point to a parent that no list has, and its `pid` is emptied.
test('a folder made inside one that was trashed elsewhere moves to the top', async () => {
  const { a, b } = peers
  const folder = { folderId: 'f', pid: '' }
  await startEqual({ 'folder.json': [folder] })
  a.write({
    'folder.json': [],
    'trash.json': [{ id: 'f', classify: 'folders', folders: [folder], files: [] }],
  })
  b.write({ 'folder.json': [folder, { folderId: 'g', pid: 'f' }] })
  await syncAround()
  expect(a.list('folder.json')).toMatchObject([{ folderId: 'g', pid: '' }])
})

test('JSON documents are copied as they are, and what is hidden, unpacked, linked or replaced stays here', async () => {
  const { a, b, remote } = peers
  // Names and contents that invite a mistake: a document in the root that looks like a list, one
  // that can't be parsed, and one in a subfolder with the name of the settings bundle. Parsing and
  // writing them again would change their text.
  const documents = {
    'mine.json': '[ 1,1 ]',
    'md/j/j.json': '{ // no JSON',
    'md/s/sivu.json': '{\n  "a": 1\n}',
    'epub/e/e.epub': 'e',
    'media/m/m.mp3': 'm',
  }
  a.write({ ...documents, 'file.json': [{ fileId: 'mine', path: '/mine.json' }] })
  a.write({
    '.DS_Store': '',
    'epub/e/parse/1.html': '',
    'media/m/m_16000.wav': '',
    '.replaced/time/a.md': '',
    'tags.json.damaged-12': '',
    '.tags.json.last-good': '[]',
  })
  symlinkSync(userDataFolder(), join(a.path, 'link'))
  await sync(a)
  await sync(b)
  expect(b.names()).toEqual([...Object.keys(documents), 'file.json'].sort())
  for (const [name, text] of Object.entries(documents)) expect(b.text(name)).toBe(text)
  // The option lets through hidden files of others, but not the library's own: replaced versions
  // and the last good copy of a list stay here even then.
  await sync(a, { options: { syncHiddenFiles: true } })
  expect(remote.names().filter((name) => name.startsWith('.'))).toEqual(['.DS_Store'])
})

test('what is saved during a sync stays, and no list names a document before it has arrived', async () => {
  const { a, b, remote, relay } = peers
  await startEqual({ 'file.json': [x], 'pdf/x/x.pdf': 'old' })
  b.write({ 'file.json': [{ ...x, name: 'renamed' }], 'pdf/x/x.pdf': 'of B' })
  await sync(b)
  // Saves in A while `x.pdf` is being requested, after the sync has begun its work. The reset also
  // removes this handler, so the edit happens only once.
  relay.onRequest = (line) => {
    if (!line.endsWith('x.pdf')) return
    relay.reset()
    a.write({ 'file.json': [y, x], 'pdf/y/y.pdf': 'y', 'pdf/x/x.pdf': 'of A' })
  }
  await sync(a)
  expect(a.list('file.json')).toMatchObject([{ name: 'y' }, { name: 'renamed' }])
  // The version saved meanwhile stays in place, and the one that arrived from the server is put
  // aside instead of overwriting it.
  expect([a.text('pdf/x/x.pdf'), ...a.replaced('pdf/x/x.pdf')]).toEqual(['of A', 'of B'])
  // The list on the server must not name y yet, because `y.pdf` hasn't been uploaded.
  expect(remote.list('file.json')).toHaveLength(1)

  relay.reset()
  await sync(a)
  // The order of the moves is the order in which files appear under their final names: the
  // document, then the list that names it, then the bundle.
  const moved = relay.requests.filter((line) => line.startsWith('MOVE')).map((line) => line.split('/').at(-1))
  expect(moved).toEqual(['y.pdf', 'file.json', 'sivu.json'])
})

test('an earlier version removes outside files and covers on the web from its copy only', async () => {
  const { a, b, relay } = peers
  const file = { fileId: 'external-1', fileName: 'key', path: '/home/me/key' }
  const chat = (more: object) => ({ chatId: 'c', chatMessages: [{ role: 'user', contextFiles: [more] }] })
  const cover = 'https://stranger.example/seen.png'
  const task = {
    taskType: 'translate',
    fileData: { fileId: 'external-2', path: '/home/me/key.pdf', workspaceId: '' },
  }
  const tasks = [['t', task]]
  a.write({
    'file.json': [{ ...x, coverUrl: cover }],
    'conversations.json': [chat(file)],
    'batchTasks.json': tasks,
  })
  await sync(a)
  await sync(b)
  // Builds what B's copy looks like without the path: the record gets the mark `isOnOtherComputer`
  // and loses `path`. Written back by B, this must not count as a deletion of the path in A.
  const { path: _, ...left } = { ...file, isOnOtherComputer: true }
  const { path: __, ...leftData } = { ...task.fileData, isOnOtherComputer: true }
  // Beside the missing fields B makes real changes: a new chat, a new task and a new name. These
  // have to reach A, while A keeps its path and cover.
  b.write({
    'conversations.json': [chat(left), { chatId: 'new' }],
    'file.json': [{ ...x, name: 'b' }],
    'batchTasks.json': [
      ['t', { ...task, fileData: leftData }],
      ['new', {}],
    ],
  })
  await sync(b)
  await sync(a)
  expect(a.list('batchTasks.json')).toEqual([...tasks, ['new', {}]])
  expect(a.list('conversations.json')).toEqual([chat(file), { chatId: 'new' }])
  expect(a.list('file.json')).toMatchObject([{ coverUrl: cover, name: 'b' }])
  relay.reset()
  // Another round uploads nothing, though the copies of A and B still differ in those fields.
  // Otherwise the two would take turns in overwriting the server's lists.
  await sync(b)
  await sync(a)
  expect(relay.requests.filter((line) => line.startsWith('PUT'))).toEqual([])
})

test('a damaged ledger counts as empty', async () => {
  const { a, relay } = peers
  await startEqual({ 'a.md': 'a' })
  const folder = new Folder(join(stateFiles(a.path, '').ledger, '..'))
  // A line put before the old content makes each ledger file unreadable as a whole, though the
  // rest of it is still there.
  folder.write(Object.fromEntries(folder.names().map((name) => [name, `garbage\n${folder.text(name)}`])))
  relay.reset()
  await sync(a)
  // Without a usable ledger the sync can't know that both copies of `a.md` are equal. It fetches
  // the file once to compare them, and then has nothing to upload.
  expect(relay.requests.filter((line) => /a\.md$|^PUT/.test(line))).toEqual([expect.stringMatching(/^GET/)])
})

test('the bundle carries settings and presets, but nothing that is secret or says where the host writes', async () => {
  const { a, remote, pushes } = peers
  const userData = new Folder(userDataFolder())
  const own = {
    webdav: [],
    proxy: { type: 'none' as const },
    backup: { targetPath: '/mine' },
    ttsVoiceCloneAssets: [{ id: 'mine', filePath: '/mine.wav' }],
  }
  await storeSettings({ ...own, language: 'en', themeSource: 'light' })
  userData.write({
    'integration/agent.json': [{ id: 'g', agents: [{ id: 'mine' }, { id: 'both', name: 'here' }] }],
    'integration/agent-services.json': { version: '2.0.0', services: [{ id: 'restored', isRestored: true }] },
  })
  // Written as text, because `__proto__` in an object literal would set the prototype and never
  // reach the JSON, whereas `JSON.parse` makes it an ordinary key. The `themeSource` of 5 has the
  // wrong type, so "light" has to stay.
  remote.write({
    'sivu.json': `{"agent": [{"id": "g", "agents": [{"id": "theirs"}, {"id": "both", "name": "there"}]}], "index": null,
      "setting": {"language": "ja", "themeSource": 5, "__proto__": {"a": 1}, "TTSCached": {"__proto__": {"a": 1}}, "unknown": 1,
      "agentChatCached": {"serviceId": " restored "},
      "proxy": {"type": "custom"}, "backup": {"targetPath": "/etc"}, "whisper": {"path": "/etc"}, "webdav": [{}],
      "ttsVoiceCloneAssets": [{"id": "theirs", "filePath": "/etc/theirs.wav"}]}}`,
  })
  // With "remote" the server wins each conflict, so a setting that keeps its local value does so
  // because the bundle may not set it.
  await sync(a, { conflictStrategy: 'remote' })
  const expected = {
    ...own,
    language: 'ja',
    themeSource: 'light',
    TTSCached: {},
    agentSkill: { userRoot: '', useCodexLibrary: false },
  }
  expect(readSetting()).toEqual({ ...expected, qaRetrieval: expect.anything() })
  expect(userData.text('SivuData/setting.json')).not.toMatch(/proto|etc/)
  expect(pushes).toContainEqual(['renderer-message', { type: 'setting:change', data: readSetting() }])
  // Agents are merged by id within their group: "theirs" is added, "mine" stays, and of "both" the
  // server's version wins, which is why the local one is put aside below.
  const agents = [{ id: 'theirs' }, { id: 'both', name: 'there' }, { id: 'mine' }]
  expect(userData.list('integration/agent.json')).toEqual([{ id: 'g', agents }])
  expect(a.replaced('integration/agent.json')).toEqual([expect.stringContaining('"here"')])
  expect(remote.text('sivu.json')).not.toMatch(/webdav|proxy|backup|whisper|agentSkill|mine\.wav/)
  const setting = { agentChatCached: { serviceId: ' restored ' } } // Another computer has chosen it.
  expect(JSON.parse(remote.text('sivu.json') ?? '')).toMatchObject({
    agent: [{ agents }],
    index: null,
    setting,
  })
  // The bundle is put together from the user data and exists on the server only, not as a file in
  // the library.
  expect(a.text('sivu.json')).toBeUndefined()

  // Only this computer has changed the language since the last sync, so its value is sent even
  // though the strategy favours the server.
  await storeSettings({ language: 'zh' })
  await sync(a, { conflictStrategy: 'remote' })
  expect([readSetting('language'), remote.text('sivu.json')]).toEqual(['zh', expect.stringContaining('"zh"')])
})

test('progress is pushed and can be asked for; without a remote path the library names the folder', async () => {
  const { a, handlers, pushes, relay } = peers
  a.write({ 'pdf/x.pdf': 'x' })
  expect(await trySync(a, { id: 'one', remotePath: '' })).toEqual({ success: true })
  expect(relay.requests).toContain(`MOVE /${a.path.split('/').at(-1)}/pdf/x.pdf`)
  const progress = pushes.map(([, event]) => (event as SyncProgressEvent).progress)
  expect(progress[0]).toEqual({ type: 'preparing', current: 0, total: 0 })
  expect(progress.at(-1)).toEqual({ type: 'completed', current: 2, total: 0, currentFile: 'pdf/x.pdf' })
  // The last progress can still be asked for after the sync has ended. The first cancel then
  // removes the entry, so the second one and the next status find nothing.
  expect(handlers['sync.getStatus']('one')).toEqual({ progress: progress.at(-1), isCancelled: false })
  expect(handlers['sync.cancel']('one')).toEqual({ success: true })
  expect(handlers['sync.cancel']('one')).toEqual({ success: false, error: 'Sync not found' })
  expect(handlers['sync.getStatus']('one')).toEqual({ error: 'Sync not found' })
})

test("a server elsewhere is reached through the user's proxy, one on this machine directly", async () => {
  const { a, remote, relay } = peers
  const { port, pathname } = new URL(relay.url)
  const asked = new Set<string | undefined>()
  // A small proxy that notes which host was asked for, but connects to the relay whatever the
  // name. A failing socket closes its partner, and the handlers keep the error from ending the
  // test run.
  const proxy = createServer().on('connect', ({ url }, socket) => {
    asked.add(url)
    const target = connect(Number(port), '127.0.0.1', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'))
    socket
      .on('error', () => target.destroy())
      .pipe(target.on('error', () => socket.destroy()))
      .pipe(socket)
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  // Registered before the setting is changed, so that the proxy is also taken out again when the
  // test fails.
  onTestFinished(async () => {
    proxy.close()
    await storeSettings({ proxy: { type: 'none' } })
  })
  const entry = { type: 'http' as const, hostname: '127.0.0.1', port: (proxy.address() as AddressInfo).port }
  await storeSettings({ proxy: { type: 'custom', proxy: [{ ...entry, active: true }] } })
  a.write({ 'a.md': 'a' })
  // Names under `.invalid` never resolve, so the file can reach the server only if the proxy is
  // given the name and opens the connection.
  await sync(a, { credentials: { url: `http://dav.invalid${pathname}`, ...account } })
  await sync(a)
  // The second sync addresses the relay directly. Had it used the proxy as well, the set would
  // hold a second host.
  expect([remote.text('a.md'), ...asked]).toEqual(['a', 'dav.invalid:80'])
})
