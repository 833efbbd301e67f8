/*
 * These tests check which paths the model may read or write, against real files and links on disk.
 * The setup callback fills a library and the scope around it, and the tests share both through
 * `library`. One table runs single values through both rules by way of `accessTo`, and the later
 * tests send whole payloads through `resolvePayloadPaths` with the same context.
 */
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ownUserData } from '../../../host/testing/own-user-data'
import { writeWorkspaces } from '../../../library/testing/fixtures'
import { agentSkillsFolder } from '../../home'
import { libraryForEachTest, type ToolLibrary } from '../testing/tool-library'
import { readablePath, resolvePayloadPaths, ruleOf, writablePath } from '.'

ownUserData()
let library: ToolLibrary
libraryForEachTest((created) => {
  library = created
  library.add('/pdf/paper/paper.pdf')
  library.write('pdf/paper/parsed/full.md', '')
  library.add('/talk.mp3')
  library.write('pdf/old/old.pdf', '')
  // `old.pdf` is only written to disk, not added as a document, so this trash entry is what keeps
  // it and its `annotations.json` read-only.
  library.write('trash.json', [{ id: 'old', originalData: { fileId: 'old', path: '/pdf/old/old.pdf' } }])
  library.write('note/n/picture.png', '')
  library.write('../secret/key', 'key')
  library.write('../typed/note.txt', '')
  symlinkSync(join(library.root, 'secret'), join(library.path, 'link-out'))
  symlinkSync(join(library.root, 'secret'), join(library.root, 'typed/link-out'))
  // The target doesn't exist. A write through this link would create a file outside the library,
  // so the link must be refused.
  symlinkSync(join(library.root, 'secret/new'), join(library.path, 'dangling'))
  symlinkSync(join(library.path, 'file.json'), join(library.path, 'link-to-list'))
  symlinkSync('/', join(library.root, 'link-to-root'))
  // A typed folder that resolves to the file system's root grants nothing. Otherwise
  // `ROOT/secret/key` would become readable.
  library.typedPaths.push(join(library.root, 'typed'), '/', join(library.root, 'link-to-root'))
  library.context.temporaryOutputs.add(join(library.root, 'made'))
})

async function accessTo(value: string): Promise<string> {
  const outcomes = await Promise.allSettled(
    [readablePath, writablePath].map((rule) => rule(value, library.context)),
  )
  for (const outcome of outcomes) {
    // Any other error, such as a list that can't be read, must fail the test and not count as a
    // refusal.
    if (outcome.status === 'rejected')
      expect(outcome.reason.message).toBe(`Path escapes workspace boundary: ${value}`)
  }
  // The outcomes keep the order of the rules: for `file.json` they are fulfilled and rejected,
  // which gives "read". Two refusals give an empty string.
  return ['read', 'write'].filter((_, index) => outcomes[index]?.status === 'fulfilled').join(' ')
}

// A leading slash means the library only for a listed document. So `/pdf/paper/paper.pdf` is
// readable, while `/pdf/paper/annotations.json` stays at the file system's root and is refused.
test.each([
  ['', 'read write'],
  ['exports/new.txt', 'read write'],
  ['exports/file.json', 'read write'],
  ['pdf/paper/new.txt', 'read write'],
  ['~$lock.docx', 'read write'],
  ['ROOT/typed/below/new.txt', 'read write'],
  ['ROOT/made/video.mp4', 'read write'],
  ['SKILLS/summary/SKILL.md', 'read'],
  ['file.json', 'read'],
  ['FILE.JSON', 'read'],
  ['tags.json/below', 'read'],
  ['wiki-data/w.json', 'read'],
  ['link-to-list', 'read'],
  ['/pdf/paper/paper.pdf', 'read'],
  ['pdf/paper/annotations.json', 'read'],
  ['pdf/paper/parsed/full.md', 'read'],
  ['pdf/old/old.pdf', 'read'],
  ['pdf/old/annotations.json', 'read'],
  ['note/n/picture.png', 'read'],
  ['note/n/new.png', 'read write'],
  ['talk.mp3.transcriptInfo.json', 'read'],
  ['/pdf/paper/annotations.json', ''],
  ['../secret/key', ''],
  ['ROOT/secret/key', ''],
  ['ROOT/library-2/file', ''],
  ['ROOT/typed/../secret/key', ''],
  ['ROOT/typed/link-out/key', ''],
  ['link-out/key', ''],
  ['link-out/new/file', ''],
  ['dangling', ''],
  ['~/.ssh/id', ''],
  ['file:///etc/passwd', ''],
  ['a\0b', ''],
])('%j allows: %s', async (pattern, access) => {
  const value = pattern.replace(/^ROOT/, library.root).replace(/^SKILLS/, agentSkillsFolder())
  expect(await accessTo(value)).toBe(access)
})

test("a typed folder doesn't open the lists of another library in it", async () => {
  const other = join(library.root, 'typed/other')
  writeWorkspaces({ own: library.path, other })
  expect(await accessTo(join(other, 'file.json'))).toBe('read')
})

test('the paths of a payload become absolute at any depth, and nothing else changes', async () => {
  // `profile` ends in "file" but without a capital or separator before it, so it is no path key.
  // `target` is one, but a bare word such as "en" passes unchanged.
  const others = {
    text: '/etc/passwd',
    target: 'en',
    profile: '../x',
    thumbnail: 'https://site.test/a.png',
    path: '',
  }
  const payload = { ...others, jobs: [{ input_files: ['/talk.mp3'], cacheDir: 'cache' }] }
  expect(await resolvePayloadPaths(payload, ruleOf(library.context))).toEqual({
    ...others,
    jobs: [{ input_files: [join(library.path, 'talk.mp3')], cacheDir: join(library.path, 'cache') }],
  })
})

// A web address is refused for a written key such as `outputDir`, and for a read key when it
// contains a parent step.
test.each([
  { refAudio: '../secret/key' },
  { nested: [{ FilePath: '../secret/key' }] },
  { target: ['en', '../secret/key'] },
  { modelPath: '../secret/key' },
  { output_path: 'file.json' },
  { inputFile: 'https://site.test/../../../secret/key' },
  { outputDir: 'https://site.test/folder' },
])('refuses the payload %j', async (payload) => {
  await expect(resolvePayloadPaths(payload, ruleOf(library.context))).rejects.toThrow('Path escapes')
})
