// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { CodedError } from '../../../base/errors/coded-error'
import type { TransientAnnotation } from '../../../base/pdf/types'
import { toast } from '../../kit'
import type { ShownFile } from '../core/annotation-store'
import type { Reader } from '../core/reader'
import { PageTranslation, type ReadFile } from './page-translation'
import { revealPassage } from './reveal'

/**
 * One spy serves all tests of the file, so its calls are cleared before each; otherwise the counts
 * of notices would add up.
 */
const notices = vi.spyOn(toast, 'error').mockReturnValue('')
beforeEach(() => void notices.mockClear())

function setUp(readFile: ReadFile = async () => new Uint8Array(1)) {
  const reader = {
    shownFile: null as ShownFile,
    reload: vi.fn((_: unknown, file: ShownFile) => {
      reader.shownFile = file
    }),
    update: vi.fn(),
    navigate: vi.fn(),
    setSelectedAnnotations: vi.fn(),
    selectTranslateWord: vi.fn(),
  }
  const contents = new Map([['zh', { path: { single: '/single.pdf', dual: '/dual.pdf' } }]])
  return { reader, translation: new PageTranslation(reader, readFile, contents) }
}

test('of two quick switches only the second shows, also when the first file comes later', async () => {
  let finishDual = (_: Uint8Array) => {}
  const dual = new Promise<Uint8Array>((resolve) => {
    finishDual = resolve
  })
  const { reader, translation } = setUp(async (path) => (path === '/dual.pdf' ? dual : new Uint8Array(1)))
  // Not awaited: this switch takes its number and then waits for its file. The next one raises the
  // number, so when the first file arrives, 1 no longer equals 2 and `reload` is skipped.
  const first = translation.select({ translateId: 'zh', mode: 'bilingual' })
  await translation.select({ translateId: 'zh', mode: 'translated' })
  finishDual(new Uint8Array(1))
  await first
  expect(reader.reload.mock.calls.map(([, file]) => file?.type)).toEqual(['single'])
  expect(translation.selection?.mode).toBe('translated')
})

test('a missing file is reported, and pages and switch stay', async () => {
  const { reader, translation } = setUp(async (path) => (path === '/single.pdf' ? null : new Uint8Array(1)))
  // This switch succeeds, which gives the failing one a shown selection to return to.
  await translation.select({ translateId: 'zh', mode: 'bilingual' })
  await translation.select({ translateId: 'zh', mode: 'translated' })
  expect([reader.shownFile?.type, translation.selection?.mode]).toEqual(['dual', 'bilingual'])
  expect(notices).toHaveBeenCalledOnce()
})

test('a translation that may not be read is not called missing', async () => {
  // A rejected read also ends as "missing", but `select` keeps the error and passes it to the
  // notice as second argument. A file that is merely absent gives a notice without one.
  const refusal = new CodedError('fileNotChosen', { path: '/single.pdf' })
  const { translation } = setUp(() => Promise.reject(refusal))
  await translation.select({ translateId: 'zh', mode: 'translated' })
  expect(notices).toHaveBeenCalledExactlyOnceWith(expect.anything(), refusal)
})

const passage = (more: object) =>
  ({ type: 'translate', position: { pageIndex: 5, rects: [] }, ...more }) as unknown as TransientAnnotation

// In the bilingual file each page is followed by its translation, so page index 5 of the original
// is found at 5 * 2 = 10. Passages that name a translation keep their index. The type is undefined
// where the original is shown, as `shownFile` is then null.
test.each([
  { name: 'the original', from: 'bilingual', of: {}, type: 'dual', pageIndex: 10 },
  { name: 'the original', from: 'translated', of: {}, type: undefined, pageIndex: 5 },
  {
    name: 'the translation',
    from: 'bilingual',
    of: { translateId: 'zh', dualView: false },
    type: 'single',
    pageIndex: 5,
  },
  { name: 'an older version', from: 'original', of: { translateId: 'zh' }, type: 'dual', pageIndex: 5 },
] as const)('a passage of $name is found from the $from mode', async ({ from, of, type, pageIndex }) => {
  const { reader, translation } = setUp()
  await translation.select({ translateId: 'zh', mode: from })
  await revealPassage(reader as unknown as Reader, translation, passage(of))
  expect(reader.shownFile?.type).toBe(type)
  expect(reader.selectTranslateWord.mock.calls).toMatchObject([[{ position: { pageIndex } }]])
})

test("a passage of a deleted translation leads to the original's page", async () => {
  const { reader, translation } = setUp()
  await translation.select({ translateId: 'zh', mode: 'bilingual' })
  await revealPassage(
    reader as unknown as Reader,
    translation,
    passage({ translateId: 'gone', dualView: true }),
  )
  expect(reader.shownFile).toBeNull()
  // Index 5 of the bilingual file is the translation of the original's page 2, as indexes 4 and 5
  // form one pair.
  expect(reader.navigate).toHaveBeenCalledWith({ pageIndex: 2 })
  expect(reader.selectTranslateWord).not.toHaveBeenCalled()
})
