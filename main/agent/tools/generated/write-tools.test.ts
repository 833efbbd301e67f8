/*
 * Runs the document tools and `registerGeneratedWorkspaceFile` against a library on disk that is
 * made anew for each test. Tools are called by name through `library.call`, which returns the
 * reply that the model would get, while registering is called directly. The tests then compare
 * what a call leaves behind: the records in the list, the messages pushed to the window, and the
 * files. Where a call must change nothing, or must be undone completely, a listing of the files
 * from before is compared with one from after.
 */
import { existsSync, readdirSync, symlinkSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { ownUserData } from '../../../host/testing/own-user-data'
import { removeDocument } from '../../../library'
import { makeVideo } from '../../../library/testing/fixtures'
import { libraryForEachTest, type ToolLibrary } from '../testing/tool-library'
import { registerGeneratedWorkspaceFile } from './generated-files'

ownUserData()
let library: ToolLibrary
libraryForEachTest((created) => {
  library = created
})

/**
 * `library` is replaced before each test, so these helpers read it when they are called and not
 * when they are defined.
 */
const register = (sourcePath: string) => registerGeneratedWorkspaceFile({ sourcePath }, library.context)
/**
 * Lists the folder around the library too, so a file that lands outside the library also shows up.
 * Sorting makes two listings comparable.
 */
const everyFile = () => readdirSync(library.root, { recursive: true, encoding: 'utf8' }).sort()

test('a created file is listed first, announced and readable', async () => {
  library.add('/old.md')
  library.write('folder.json', [{ folderId: 'plans', name: 'Plans', pid: '', level: 0 }])
  // The upper-case extension and the "\r\n" check that the extension is lower-cased and that the
  // text cache is cleaned.
  const input = { fileName: 'plan', extension: 'MD', content: '# Plan\r\n', folderId: 'plans' }
  const { file, targetPath, ...reply } = await library.call('doc.create', input)
  expect(reply).toMatchObject({
    success: true,
    action: 'created',
    storageMode: 'in-place',
    contentMode: 'text',
  })
  // The file has 8 bytes, which is 0.0000076 MB and is therefore shown as "0.00 MB".
  expect(file).toMatchObject({
    name: 'plan',
    ext: '.md',
    classify: 'md',
    folderId: 'plans',
    workspaceId: 'own',
    byteSize: '0.00 MB',
    path: `/md/${file.fileId}/${file.fileId}.md`,
  })
  expect(library.records).toMatchObject([file, { fileId: 'old' }])
  expect(JSON.parse(library.read(`md/${file.fileId}/metadata.json`))).toEqual(file)
  expect(library.read(`md/${file.fileId}/content.json`)).toBe('{"content":"# Plan"}')
  // `toMatchObject` also compares the length of an array, so this proves that there was exactly
  // one push.
  expect(library.pushes).toMatchObject([{ type: 'agent:file-stored', data: { file, targetPath } }])
})

// The first case drops the folders from the name and prefers the Base64 content to `content`. In
// the second, the name's own extension wins over `extension`, and an object is stored as indented
// JSON. The third has no content and an unknown folder, which gives an empty text file without a
// folder.
test.each([
  [
    { fileName: '../../a.bin', contentBase64: 'data:text/plain;base64,aGk=', content: 'unused' },
    '.bin',
    'hi',
  ],
  [{ fileName: 'a.json', extension: 'md', content: { a: 1 } }, '.json', '{\n  "a": 1\n}'],
  [{ fileName: 'a', folderId: 'invented' }, '.txt', ''],
])('creates %j', async (input, ext, content) => {
  const { file } = await library.call('doc.create', input)
  expect(file).toMatchObject({ name: 'a', ext, folderId: '' })
  expect(library.read(file.path)).toBe(content)
})

test('files that are made at the same time are all listed', async () => {
  // The calls overlap, so a list that one of them read too early and wrote back would lose
  // another's record.
  await Promise.all(['a', 'b', 'c'].map((fileName) => library.call('doc.create', { fileName })))
  expect(library.records.map(({ name }) => name).sort()).toEqual(['a', 'b', 'c'])
})

test('a list that cannot be read fails the tool and stays as it is', async () => {
  // The JSON is cut off on purpose. Treating it as an empty list would overwrite the user's
  // records.
  library.write('file.json', '[{"fileId": "precious"')
  expect(await library.call('doc.create', { fileName: 'a.md' })).toMatchObject({ success: false })
  expect(library.read('file.json')).toBe('[{"fileId": "precious"')
  // The list is updated after the file is written, so the failure has to remove the document's
  // folder again. The push comes after the update and is never reached.
  expect([readdirSync(join(library.path, 'md')), library.pushes]).toEqual([[], []])
})

test('an imported video keeps its extension and gets a cover; a broken one is imported without', async () => {
  const source = join(library.root, 'clip.MP4')
  makeVideo(source, 2)
  // The video lies outside the library, where a path can be used only if the user has typed it.
  library.typedPaths.push(source)
  const { file, coverUrl } = await library.call('doc.import', {
    sourcePath: source,
    fileName: 'Quarterly.md',
  })
  // The requested ".md" is dropped from the name, and `ext` comes from the source, in lower case.
  expect(file).toMatchObject({ name: 'Quarterly', ext: '.mp4', classify: 'media', coverUrl })
  // A PNG file starts with one byte that is no letter, followed by "PNG". The dot matches that
  // byte.
  expect(library.read(coverUrl)).toMatch(/^.PNG/)
  library.write('broken.mp4', 'no video')
  expect(await library.call('doc.store', { sourcePath: 'broken.mp4' })).toMatchObject({
    action: 'stored',
    coverUrl: '',
  })
})

test('a copy to a folder gets a free name unless it may overwrite, and is not listed', async () => {
  library.add('/md/a/a.md', 'text')
  const store = async (input = {}) =>
    (await library.call('doc.store', { sourcePath: '/md/a/a.md', saveTo: 'folder', ...input })).targetPath
  const inExports = (name: string) => join(library.path, 'exports', name)
  // The calls run one after the other. The second finds "a.md" taken and gets "a-1.md", and the
  // third replaces "a.md".
  expect([await store(), await store(), await store({ overwrite: true })]).toEqual(
    ['a.md', 'a-1.md', 'a.md'].map(inExports),
  )
  // Typing "out" also allows "out/new" below it, which doesn't exist yet.
  library.typedPaths.push(join(library.root, 'out'))
  const outside = { targetDir: join(library.root, 'out/new'), fileName: 'b', overwrite: true }
  expect([await store(outside), await store(outside)], 'outside it never may').toEqual(
    ['b.md', 'b-1.md'].map((name) => join(outside.targetDir, name)),
  )
  expect(library.records).toHaveLength(1)
})

/**
 * With `overwrite` the requested name is used unchanged. Without it, a taken "a.md" would become
 * "a-1.md", and the refusal of the protected path itself would not be tested.
 */
const copy = { sourcePath: '/md/a/a.md', saveTo: 'folder', overwrite: true }

test.each([
  ['doc.create', { fileName: ' ' }, 'fileName is required'],
  ['doc.create', { fileName: 'a', extension: 'md/../../../../x' }, 'Path escapes'],
  ['doc.import', { sourcePath: '/etc/passwd' }, '/etc/passwd. Outside the workspace, only'],
  ['doc.import', { sourcePath: 'exports/secret' }, 'Path escapes'],
  ['doc.import', { sourcePath: 'missing.txt' }, 'sourcePath not found'],
  ['doc.import', { sourcePath: 'md' }, 'doc.import currently supports files only'],
  ['doc.store', { sourcePath: 'md' }, 'doc.store currently supports files only'],
  ['doc.store', copy, 'Path escapes workspace boundary: exports'],
  ['doc.store', { ...copy, targetDir: '../new' }, 'Path escapes workspace boundary: ../new'],
  ['doc.store', { ...copy, targetDir: '.', fileName: 'file.json' }, 'Path escapes'],
  ['doc.store', { ...copy, targetDir: 'md/a', fileName: 'a.md' }, 'Path escapes'],
  ['doc.store', { ...copy, targetDir: 'md/a', fileName: 'content.json' }, 'Path escapes'],
])('%s %j fails and makes nothing', async (tool, input, message) => {
  library.add('/md/a/a.md', 'text')
  // Makes "exports", the default target folder, a link to a folder outside the library. Both
  // reading "exports/secret" and copying to the default folder must therefore fail.
  symlinkSync(dirname(library.write('../outside/secret', 'key')), join(library.path, 'exports'))
  // Taken after the setup, so that any difference comes from the tool call.
  const before = everyFile()
  expect(await library.call(tool, input)).toMatchObject({
    success: false,
    error: { message: expect.stringContaining(message) },
  })
  expect(everyFile()).toEqual(before)
})

test('documents in the root keep their side files apart, and each is deleted with its own', async () => {
  // This document shares the root with the video. It is registered before the listing, so its side
  // files must survive the video's removal.
  await register(library.write('kept.md', 'Kept'))
  const before = everyFile()
  const video = join(library.path, 'clip.mp4')
  makeVideo(video, 2)
  const { file } = (await register(video)) ?? expect.unreachable()
  // In the root, a side file's name starts with the name of its document, which keeps the
  // documents apart.
  expect(file.coverUrl).toBe('/clip.mp4.cover.png')
  expect(await library.call('doc.read', { fileId: file.fileId })).toMatchObject({
    error: 'document text not available',
  })
  // The newest record comes first, so this takes the video off the list before its files are
  // removed.
  library.write('file.json', library.records.slice(1))
  await removeDocument(file)
  expect(everyFile()).toEqual(before)
})

test('a file in the folder of another document, even a trashed one, becomes a copy', async () => {
  const first = await register(library.write('out/first.md', 'First'))
  const second = await register(library.write('out/second.md', 'Second'))
  // Emptying the list leaves the first document's metadata file in "out", as for a document in the
  // trash. That file alone must keep the folder reserved.
  library.write('file.json', [])
  const third = await register(library.write('out/third.md', 'Third'))
  expect([first, second, third].map((result) => result?.storageMode)).toEqual([
    'in-place',
    undefined,
    undefined,
  ])
  // Had the later files been listed in place, their text would have replaced this one.
  expect(library.read('out/content.json')).toBe('{"content":"First"}')

  await removeDocument(first?.file ?? expect.unreachable())
  expect(readdirSync(join(library.path, 'out')).sort()).toEqual(['second.md', 'third.md'])
})

test("a document that is registered again keeps its id, its name and the user's edits", async () => {
  // This `storageType` marks a document whose edits are stored in "content.json", so registering
  // it must not write the text cache there.
  const fields = { name: 'My notes', cTime: 5, tags: ['t'], parseData: { storageType: 'rich-text-file' } }
  const path = library.add('/md/a/a.md', 'On disk', fields)
  library.write('md/a/content.json', '"Edited"')
  await register(path)
  // The size is new, since "On disk" has 7 bytes, while the other fields come from the old record.
  expect(library.records).toMatchObject([{ fileId: 'a', size: 7, ...fields }])
  expect(library.read('md/a/content.json')).toBe('"Edited"')
})

test('neither an outside file nor a list is registered', async () => {
  expect(await register(library.write('../outside.md', ''))).toBeNull()
  expect(await register(join(library.path, 'file.json'))).toBeNull()
  // A metadata file in this folder would mean that the outside file had been processed before it
  // was refused.
  expect([library.pushes, existsSync(join(library.root, 'metadata.json'))]).toEqual([[], false])
})
