/*
 * Writes lists with damaged records straight into a library folder and reads them back through the
 * app's requests. Each read passes the records that can be used, whole or repaired, and the
 * originals of the damaged ones go to a copy beside the list, which a listener hears of. The tests
 * compare all three: the records returned, the files in the folder and the number of reports.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ask } from '../testing/ask'
import { temporaryLibrary } from '../testing/fixtures'
import { readFileIndexIn } from './files'
import { onRecordsKeptAside } from './usable-records'

const place = temporaryLibrary()

/**
 * The field `unknown` shows that fields outside the schema survive, both in sound records and in
 * repaired ones.
 */
const document = { fileId: 'a', name: 'A', path: '/pdf/a/a.pdf', classify: 'pdf', unknown: { stays: [1] } }
const folder = { folderId: 'f', name: 'F', pid: '', level: 0 }
const entry = { id: 'f', name: 'F', classify: 'folders', originalData: folder, files: [document] }
const note = { noteId: 'n', title: 'N', createTime: 1 }
const position = { pageIndex: 0, rects: [[0, 0, 1, 1]] }
const mark = { id: 'm', type: 'note', color: '#000000', sortIndex: '0', tags: [], position }

/**
 * The keys are paths within the library, so one name picks both the file to write and the request
 * that reads it.
 */
const readers = {
  'file.json': () => ask('file.getData'),
  'folder.json': () => ask('workspace.getFolderData'),
  'trash.json': () => ask('file.getTrash'),
  'noteData.json': () => ask('file.getNoteData'),
  'tags.json': () => ask('file.getTags'),
  'summaryData.json': () => ask('file.getSummaryData'),
  'pdf/a/annotations.json': () => ask('file.getAnnotations', document.path),
}

function store(name: string, content: unknown) {
  const path = join(place.library, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, JSON.stringify(content))
  const keptAside = vi.fn()
  // The emitter belongs to the module, so a listener that stayed would also hear the reports of
  // later tests. It has to be added before the read, because an event is not repeated for late
  // listeners.
  onTestFinished(onRecordsKeptAside(keptAside))
  return keptAside
}

/** Each case has a sound record, a damaged one, and the records that remain of the damaged one. */
test.each<[keyof typeof readers, unknown, unknown, unknown[]]>([
  ['file.json', document, { ...document, name: { a: 1 } }, [{ ...document, name: '' }]],
  ['file.json', document, { ...document, coverUrl: 5, tags: ['t', {}] }, [{ ...document, tags: ['t'] }]],
  ['file.json', document, { name: 'No id' }, []],
  ['folder.json', folder, { ...folder, name: {} }, [{ ...folder, name: '' }]],
  ['trash.json', entry, { ...entry, files: [null, { ...document, link: [] }] }, [entry]],
  ['trash.json', entry, { ...entry, originalData: 5 }, []],
  ['noteData.json', note, null, []],
  ['noteData.json', note, { ...note, content: { content: 5 } }, [{ ...note, content: {} }]],
  ['tags.json', { text: 't' }, { text: {} }, []],
  ['tags.json', { text: 't' }, { text: 'u', color: 'url(//stranger.example)' }, [{ text: 'u' }]],
  ['summaryData.json', ['a', {}], 5, []],
  ['pdf/a/annotations.json', mark, { ...mark, authorName: {} }, [mark]],
  ['pdf/a/annotations.json', mark, { ...mark, id: 5 }, []],
  ['pdf/a/annotations.json', mark, { ...mark, color: 'u\\72l(x)' }, [{ ...mark, color: '#ffd400' }]],
])(
  'a damaged record in %s costs no other, and is kept aside once (%#)',
  async (name, sound, damaged, rest) => {
    // The damaged record comes first, so a reader that gave up at it would lose the sound one as
    // well.
    const keptAside = store(name, [damaged, sound])
    // The second read meets the same damaged records, whose hash leads to the same copy.
    // `keepAside` then returns before it emits.
    for (let time = 0; time < 2; time++) expect(await readers[name]()).toEqual([...rest, sound])
    expect(keptAside).toHaveBeenCalledOnce()
    // The copy holds the damaged record as it was before the repair, and not the sound one.
    expect(JSON.parse(readFileSync(keptAside.mock.lastCall?.[0].copy, 'utf8'))).toEqual([damaged])
  },
)

test('a damaged record is named by what is left of it', async () => {
  const keptAside = store('file.json', [{ ...document, name: 5 }, { name: 'No id' }, null])
  await ask('file.getData')
  // The name 5 is no string, so the first record is called by its `fileId`, "a". `null` is counted
  // but adds no name, hence three records and two names.
  expect(keptAside.mock.lastCall?.[0]).toMatchObject({ count: 3, names: ['a', 'No id'] })
})

test('fields without a value are no damage', async () => {
  store('folder.json', [{ folderId: 'f', name: 'F', icon: null }])
  // The repair fills in `pid` and `level` and drops the `null`. `isPreserved` accepts this, since
  // an original value of `null` holds nothing that could be lost.
  expect(await ask('workspace.getFolderData')).toEqual([folder])
  expect(readdirSync(place.library)).toEqual(['folder.json'])
})

test('annotations of other programs, which have a number to sort by, are sound', async () => {
  const foreign = { ...mark, sortIndex: 100_020.5, isExternal: true, readOnly: true }
  store('pdf/a/annotations.json', [foreign])
  expect(await ask('file.getAnnotations', document.path)).toEqual([foreign])
  expect(readdirSync(join(place.library, 'pdf/a'))).toEqual(['annotations.json'])
})

// Positions that differ from the app's own form must come through a read, an update and another
// read unchanged. `undefined` is not written to JSON at all, and `toEqual` treats the absent field
// as equal.
test.each([undefined, null, { pageIndex: 0, rects: 5 }, { page: 'xii', quads: [1] }])(
  'an annotation with a position of another version or program is sound (%j)',
  async (position) => {
    const foreign = { ...mark, type: 'stamp', position }
    const keptAside = store('pdf/a/annotations.json', [foreign])
    const read = await ask('file.getAnnotations', document.path)
    await ask('file.updateAnnotations', read, document.path)
    expect(await ask('file.getAnnotations', document.path)).toEqual([foreign])
    expect(keptAside).not.toHaveBeenCalled()
  },
)

// An empty list here would let the next write replace content that nobody has seen.
test('what is no list at all is not taken for an empty one', async () => {
  store('file.json', { a: document })
  await expect(ask('file.getData')).rejects.toThrow('A list was expected')
})

test('readers at the same time report a damaged record once', async () => {
  const keptAside = store('file.json', [{ ...document, name: 5 }])
  // Both reads begin before either has ended, which covers the time when no copy is on disk yet.
  await Promise.all([readFileIndexIn(place.library), readFileIndexIn(place.library)])
  expect(keptAside).toHaveBeenCalledOnce()
})
