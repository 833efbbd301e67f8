// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { type Answers, fakeHost } from '../../dev/fake-host'
import type { ChatDocument } from '../types'

/**
 * Vitest moves the vi.mock calls above the imports, so the mocks that their factories use must be
 * hoisted too.
 */
const { error, navigateToReader } = vi.hoisted(() => ({
  error: vi.fn(),
  navigateToReader: vi.fn(async () => true),
}))
vi.mock('../../kit', () => ({ toast: { error } }))
vi.mock('../../navigation', () => ({ navigateToReader }))
// The real file kinds replace the index of the library, so isSupportedFileType decides as usual
// and the rest of the index is not needed.
vi.mock('../../library', async () => await import('../../library/import/file-kinds'))

/**
 * Paths on the disk by file name. A file without an entry counts as pasted, and locate saves it as
 * a temporary file.
 */
const paths = new Map<string, string>()
/**
 * The saved path repeats the requested name, so two pictures stored under one name would show up
 * as equal paths.
 */
const answers: Answers = {
  'file.rememberOutsideFiles': () => undefined,
  'file.saveTempFile': (_bytes, name = '') => ({ path: `/temp/${name}`, fileName: name }),
  'file.unZipFolder': () => [
    { name: 'a.pdf', extension: '.pdf', path: '/unpacked/a.pdf' },
    { name: 'b.mp4', extension: '.mp4', path: '/unpacked/b.mp4' },
  ],
  openFolderDialog: () => true,
}
const fake = fakeHost(answers)
globalThis.SIVU = { ...fake.host, getPathForFile: async ({ name }) => paths.get(name) }
/**
 * The modules under test are imported dynamically, because static imports would run before the
 * global host is set.
 */
const { attachOutsideFiles } = await import('./attach')
const { openContextFile } = await import('./open-context')
const { toFileName, withHeading } = await import('./export-markdown')

beforeEach(() => {
  // Clears the recorded calls but keeps the implementations, so navigateToReader still resolves to
  // true.
  vi.clearAllMocks()
  fake.requests.length = 0
  paths.clear()
})

async function attach(...files: File[]) {
  const attached: ChatDocument[] = []
  await attachOutsideFiles(files, { place: '', addFileToContext: (file) => void attached.push(file) })
  return attached
}

test('two pasted pictures stay two, though both are called the same', async () => {
  // The function may use arrayBuffer before its declaration, because it is first called after that
  // line has run.
  const paste = () => Object.assign(new File(['x'], 'image.png', { type: 'image/png' }), { arrayBuffer })
  const arrayBuffer = async () => new ArrayBuffer(1)
  const [first, second] = await attach(paste(), paste())
  expect([first?.classify, first?.workspaceId]).toEqual(['image', ''])
  expect(first?.path).not.toBe(second?.path)
})

test('dropped files and what archives hold are attached, and others are named', async () => {
  for (const name of ['a.txt', 'b.zip', 'c.xlsx']) paths.set(name, `/home/${name}`)
  const attached = await attach(
    new File([], 'a.txt', { type: 'text/plain' }),
    new File([], 'b.zip'),
    new File([], 'c.xlsx'), // the library doesn't support it either
  )
  expect(attached.map(({ path }) => path)).toEqual(['/home/a.txt', '/unpacked/a.pdf'])
  // The one error is for b.mp4 from the archive, for which chatKindOf has no kind. The table
  // c.xlsx is filtered out earlier, without a toast.
  expect(error).toHaveBeenCalledTimes(1)
})

test('a file goes to the question that was shown when it was chosen', async () => {
  paths.set('a.txt', '/home/a.txt')
  const session = { place: 'whale', addFileToContext: vi.fn() }
  const attaching = attachOutsideFiles([new File([], 'a.txt', { type: 'text/plain' })], session)
  // The place changes while the first file is still being located. It was read before the first
  // await, so "whale" must arrive.
  session.place = 'tax'
  await attaching
  expect(session.addFileToContext).toHaveBeenCalledWith(expect.anything(), 'whale')
})

// The three numbers are the expected calls of the folder dialog, the reader and the error toast.
test.each([
  ['a document outside', { path: '/home/a.pdf' }, 1, 0, 0],
  ['a program with a harmless name', { path: '/home/a.exe' }, 0, 0, 1],
  ['a program in a library', { path: '/a.sh', workspaceId: 'w', classify: 'document' }, 0, 0, 1],
  ['a document of another workspace', { path: '/a.pdf', workspaceId: 'w', classify: 'pdf' }, 0, 1, 0],
])('what a question was about can be opened: %s', async (_name, file, outside, inside, refusals) => {
  // The library knows none of these files, so the stored path decides, and the fileName "a.pdf"
  // must not help a program through.
  await openContextFile({ fileId: 'a', fileName: 'a.pdf', ...file }, { getFileData: () => undefined })
  const opened = fake.requests.filter(([name]) => name === 'openFolderDialog')
  expect([opened.length, navigateToReader.mock.calls.length, error.mock.calls.length]).toEqual([
    outside,
    inside,
    refusals,
  ])
})

// A heading further down names the file and leaves the text alone. An indented one gives the name
// too, but the text still gets a heading on top.
test.each([
  ['No heading', 'chat-message', '# chat-message\n\nNo heading'],
  ['x\n## A/B: C?\ny', 'A B C', 'x\n## A/B: C?\ny'],
  ['  # Indented', 'Indented', '# Indented\n\n  # Indented'],
])('an exported answer is named after its heading: %s', (text, name, content) => {
  expect([toFileName(text), withHeading(text)]).toEqual([name, content])
})
