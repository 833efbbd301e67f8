/*
 * Checks which outside files may be read after the takeover of earlier records. The tests write
 * lists into a temporary library, run `takeOverEarlierFiles` and ask `findOutsideFile`, which
 * answers with the path itself or undefined. Two of them call `rememberOutsideFiles` directly,
 * without a takeover.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveUserDataPath } from '../../host'
import { findOutsideFile, rememberOutsideFiles, waitForEarlierFiles } from '../disk/outside-files'
import { temporaryLibrary, writeWorkspaces } from '../testing/fixtures'
import { takeOverEarlierFiles } from './earlier-outside-files'

const place = temporaryLibrary()

function write(path: string, content: unknown) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, JSON.stringify(content))
}

test('files that an earlier version has used may still be read, but none that is named later', async () => {
  const names = ['attached', 'about-a-document', 'translated', 'later']
  const files = names.map((name) => join(place.sources, `${name}.pdf`))
  for (const file of files) writeFileSync(file, '')
  const [attached, aboutDocument, translated, later] = files
  const chat = (path = '') => [{ chatId: 'c', chatMessages: [{ role: 'user', contextFiles: [{ path }] }] }]
  writeWorkspaces({ A: place.library })
  // The takeover finds the chat beside a document through this index, so without the record
  // `about-a-document` would stay unknown.
  write(join(place.library, 'file.json'), [{ fileId: 'a', path: '/pdf/a/a.pdf' }])
  write(join(place.library, 'conversations.json'), chat(attached))
  write(join(place.library, 'pdf/a/conversations.json'), chat(aboutDocument))
  // The search walks through nested lists and records down to `dual`. `isAbsPath` matches the
  // field pattern too, but its value is no string.
  write(join(place.library, 'batchTasks.json'), [['t', { result: { dual: translated, isAbsPath: true } }]])

  // Deliberately not awaited: the lookups in the next step have to wait for the takeover
  // themselves.
  waitForEarlierFiles(takeOverEarlierFiles())
  expect(await Promise.all(files.map(findOutsideFile))).toEqual([
    attached,
    aboutDocument,
    translated,
    undefined,
  ])
  // The first run has struck this library off the list of those still to be taken over, so the
  // second doesn't read the changed chat.
  write(join(place.library, 'conversations.json'), chat(later))
  await takeOverEarlierFiles()
  expect(await findOutsideFile(String(later))).toBeUndefined()
})

test('files on a drive that is missing at the first start may be read when it is back', async () => {
  // Both look absolute, but the second exists below the library folder and therefore counts as a
  // document, not as an outside file.
  const [onDrive, document] = ['/media/missing-drive/a.pdf', '/media/b/b.mp4']
  writeWorkspaces({ A: place.library })
  write(join(place.library, document), '')
  write(join(place.library, 'conversations.json'), [{ contexts: [{ path: onDrive }, { path: document }] }])
  await takeOverEarlierFiles()
  expect(await Promise.all([onDrive, document].map(findOutsideFile))).toEqual([onDrive, undefined])
})

test('files that are known already are read before a slow drive has been searched', async () => {
  const file = join(place.sources, 'a.pdf')
  await rememberOutsideFiles([file])
  let endSearch = () => {}
  waitForEarlierFiles(
    new Promise((resolve) => {
      // The promise runs this function at once, so `endSearch` is already the real `resolve` when
      // the lookup below starts. The search stays open until it is called.
      endSearch = resolve
    }),
  )
  expect(await findOutsideFile(file)).toBe(file)
  endSearch()
})

test('a damaged list of chosen files is replaced', async () => {
  writeFileSync(resolveUserDataPath('attached-files.json'), '')
  expect(await findOutsideFile('/a.pdf')).toBeUndefined()
  await rememberOutsideFiles(['/a.pdf'])
  expect(await findOutsideFile('/a.pdf')).toBe('/a.pdf')
})
