/*
 * Runs the question store against a fake host whose files are JSON strings kept in memory, one per
 * workspace. Entering the session loads the list for `current`, and each change is written back to
 * the same entry, so tests can compare both the shown questions and the file.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { instance } from '../common/texts'
import { fakeHost } from '../dev/fake-host'
import { WorkspaceSession } from '../library/session'
import { QuestionStore } from './questions'

const KEYS = ['sivu35', 'sivu36', 'sivu37', 'sivu38', 'sivu39']

let files: Record<string, string | undefined>
let current: string
let session: WorkspaceSession
let store: QuestionStore

beforeEach(async () => {
  files = {}
  current = 'first'
  const { host } = fakeHost({
    'file.readFileData': () => {
      // A missing or empty file is read as null, which stands for no stored questions.
      const text = files[current] || 'null'
      if (text === 'no JSON') throw new Error('/questions.json is damaged: Unexpected token')
      return { questions: JSON.parse(text) }
    },
    'file.saveFileData': (_target, part) => {
      files[current] = JSON.stringify([part].flat()[0]?.contents)
    },
  })
  session = new WorkspaceSession()
  store = new QuestionStore(host, session)
  await instance.changeLanguage('en')
})

const texts = () => store.questions.map(({ text }) => text)

// None of these contents yields a question, so the defaults are shown without being written. The
// first real addition writes them as keys behind the new question, and a blank one changes
// nothing.
test.each([undefined, '', '[]', '{"a":1}', 'no JSON'])(
  'a file of %j shows the defaults and stays',
  async (file) => {
    vi.spyOn(console, 'error').mockReturnValue()
    files.first = file
    await session.enter()
    expect(texts()).toHaveLength(5)
    expect(texts()[2]).toMatch(/^Help me identify/)
    expect(files.first).toBe(file)

    await store.add('  Mine ')
    await store.add(' ')
    expect(JSON.parse(`${files.first}`)).toEqual(['Mine', ...KEYS])
  },
)

test('equal questions are moved and removed one by one', async () => {
  files.first = JSON.stringify(['a', 'b', 'a', 'chatPanel.recommendations.2'])
  await session.enter()
  // The number counts equal entries from the top, so the second 'a' gets its own id.
  expect(store.questions.map(({ id }) => id).slice(0, 3)).toEqual(['a::1', 'b::1', 'a::2'])
  expect(texts()[3]).toMatch(/^以斯坦福大学研究员/)
  // Taking out the first 'a' leaves b, a and the old key; inserting it at 2 gives b, a, a and the
  // key.
  await store.move(0, 2)
  expect(texts().slice(0, 3)).toEqual(['b', 'a', 'a'])
  await store.remove(2)
  expect(texts().slice(0, 2)).toEqual(['b', 'a'])
  expect(texts()).toHaveLength(3)
})

test('each workspace has its own questions', async () => {
  files = { first: '["a"]', second: '["b"]' }
  await session.enter()
  await session.leave()
  // Switched between leaving and entering, so that the next load reads the second file.
  current = 'second'
  await session.enter()
  await store.add('c')
  expect(files).toEqual({ first: '["a"]', second: '["c","b"]' })
})
