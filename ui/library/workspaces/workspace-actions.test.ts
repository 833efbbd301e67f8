// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { instance } from '../../common/texts'
import { fakeHost } from '../../dev/fake-host'
import { FakeLibrary } from '../../dev/fake-library'
import { confirm, toast } from '../../kit'
import { WorkspaceSession } from '../session'
import { createLibraryStores } from '../stores'
import { WorkspaceActions } from './workspace-actions'

vi.mock('../../kit', async (original) => ({
  ...(await original<typeof import('../../kit')>()),
  confirm: vi.fn(),
  toast: { error: vi.fn(), success: vi.fn() },
}))

beforeEach(() => {
  vi.clearAllMocks()
  void instance.changeLanguage('en')
})

async function start(answers = {}) {
  const library = new FakeLibrary('work', 'study')
  const { host, requests } = fakeHost({ ...library.answers, ...answers })
  const { workspaceStore } = createLibraryStores(host, new WorkspaceSession())
  await workspaceStore.initData()
  const [work, study] = library.workspaces
  if (!work || !study) throw new Error('The library has two workspaces')
  const isAsked = (name: string) => requests.some(([request]) => request === name)
  const actions = new WorkspaceActions(workspaceStore, host)
  return { work, study, isAsked, workspaceStore, actions }
}

test.each([true, false])(
  'a workspace whose folder is missing is removed only if the user agrees: %s',
  async (agrees) => {
    const { actions, study, isAsked, workspaceStore } = await start({ 'file.pathExist': () => false })
    vi.mocked(confirm).mockResolvedValue(agrees)
    await actions.switchTo(study)
    expect(vi.mocked(confirm).mock.lastCall?.[0]).toMatchObject({ title: 'Folder does not exist' })
    expect(isAsked('workspace.deleteWorkspace')).toBe(agrees)
    expect(workspaceStore.curWorkspace?.workspaceId).toBe('work')
  },
)

test.each([true, false])(
  'the question before a deletion names other users only of a library that was added: %s',
  async (isAdded) => {
    const { actions, study } = await start()
    await actions.remove({ ...study, isAdded })
    const { text } = vi.mocked(confirm).mock.lastCall?.[0] ?? {}
    expect(JSON.stringify(text).includes('Others who use it')).toBe(isAdded)
  },
)

test('a new workspace is opened, and a notice names the workspace that already uses its folder', async () => {
  const draft = { name: 'Reading', path: '/home/reader', icon: '', describe: '' }
  const { actions, workspaceStore } = await start()
  expect(await actions.create(draft, 'Not created')).toBe(true)
  expect(workspaceStore.curWorkspace?.name).toBe('Reading')

  const existWorkspace = { name: 'Thesis' }
  const refusal = { success: false, message: 'workspace already exist', existWorkspace }
  const other = await start({ 'workspace.saveWorkspace': () => refusal })
  expect(await other.actions.create(draft, 'Not created')).toBe(false)
  expect(toast.error).toHaveBeenCalledWith(
    'Not created',
    'A workspace library already exists at this path:Thesis',
  )
})

test.each([
  ['an empty package', { message: 'folder file unexist' }, /doesn't contain any valid folders/],
  ['what has no text of its own', { message: 'disk full' }, /^disk full$/],
  ['a cancelled dialog', {}, undefined],
])('an import that adds nothing: %s', async (_, answer, expected) => {
  const { actions, study } = await start({
    'workspace.importWorkspace': () => ({ success: false, ...answer }),
  })
  await actions.importInto(study)
  expect(vi.mocked(toast.error).mock.lastCall?.[1]).toEqual(expected && expect.stringMatching(expected))
  expect(toast.success).not.toHaveBeenCalled()
})

test('an export whose dialog is closed ends without a notice', async () => {
  const { actions, study, isAsked } = await start({ 'workspace.exportWorkspace': () => ({ success: false }) })
  await actions.exportPackage(study)
  expect(isAsked('workspace.exportWorkspace')).toBe(true)
  expect([toast.error, toast.success].flatMap((notice) => vi.mocked(notice).mock.calls)).toEqual([])
})
