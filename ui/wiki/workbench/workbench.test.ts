// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { toast } from '../../kit'
import type { WikiPageRecord } from '../record'
import { openWikis } from '../testing/wiki-window'
import { Workbench } from './workbench'

vi.mock('../../kit', () => ({ toast: Object.assign(vi.fn(), { error: vi.fn() }) }))
const lastToast = () => vi.mocked(toast).mock.lastCall?.[0]

/**
 * Opens one wiki with a single page. Each call of openPage makes a fresh Workbench on the same
 * stores, which shows what outlives the page itself.
 */
async function openWorkbench(answers?: Parameters<typeof openWikis>[1]) {
  const window = await openWikis(
    [{ wikiId: 'w', pages: [{ pageId: 'p', title: '旧标题', summary: '摘要' }] }],
    answers,
  )
  // Empty settings are enough, because only generate reads them and no test here calls it.
  const settingStore = { settings: {} } as ConstructorParameters<typeof Workbench>[0]['settingStore']
  const openPage = () => new Workbench({ ...window, wikiStore: window.store, settingStore })
  return { ...window, openPage, workbench: openPage() }
}

test('the outputs follow workflow and request until the learner ticks his own', async () => {
  const { workbench } = await openWorkbench()
  workbench.chooseWorkflow('mixed_score_boost')
  expect(workbench.targetIds).toEqual(['diagnosis', 'review_plan', 'section_review', 'practice'])

  workbench.chooseWorkflow('key_points_digest')
  // The first three outputs stay the same whatever the request says. The fourth follows it: 出题
  // brings practice here, 错题 brings diagnosis at the end.
  workbench.setPrompt('出题')
  expect(workbench.targetIds).toEqual(['review_plan', 'section_review', 'key_points', 'practice'])

  // Unticking starts from the four shown outputs and keeps the other three as the learner's own,
  // so the next request changes nothing.
  workbench.toggleTarget('practice')
  workbench.setPrompt('错题')
  expect(workbench.targetIds).toEqual(['review_plan', 'section_review', 'key_points'])
  // The loop walks the array it got at the start, since each toggle makes a new one. The list
  // shrinks from three to none, and an empty list counts as no choice, so four recommended outputs
  // return.
  for (const id of workbench.targetIds) workbench.toggleTarget(id)
  expect(workbench.targetIds, 'nothing ticked').toHaveLength(4)
  workbench.useRecommendedTargets()
  expect(workbench.targetIds).toEqual(['review_plan', 'section_review', 'key_points', 'diagnosis'])
})

test('only chosen files that the search shows become sources', async () => {
  const { workbench, store, library } = await openWorkbench()
  expect(workbench.candidateFiles.length).toBe(library.shelf('A').files.length)
  workbench.toggleFile('a')
  workbench.toggleFile('b')
  // Looked up in sourceFiles, which the search doesn't narrow.
  const hidden = workbench.sourceFiles.find(({ fileId }) => fileId === 'b')
  workbench.setSearch(workbench.sourceFiles.find(({ fileId }) => fileId === 'a')?.name ?? '')
  expect(workbench.chosenFiles).not.toContain(hidden)
  await workbench.attachChosenFiles()
  expect(store.selectedWiki?.sourceFileIds).toEqual(['a'])
  expect(lastToast()).toEqual({ description: '已添加资料来源。' })
})

test('an edited page counts as saved only when it is stored; a failure keeps the form', async () => {
  let isDiskFull = true
  const { workbench, store } = await openWorkbench({
    'file.saveWikiDataItem'() {
      // Makes storing fail until the flag is turned off, so the same page can be saved twice with
      // different outcomes.
      if (isDiskFull) throw new Error('磁盘已满')
    },
  })
  workbench.editPage()
  const page = store.selectedWiki?.pages[0]
  if (!page) throw new Error('There is no page')
  // A blank title falls back to the page's title, a blank summary is removed, and the content is
  // trimmed.
  await workbench.savePage(page, { title: ' ', summary: ' ', content: ' 新正文 ' })
  expect(workbench.isEditing).toBe(true)
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('保存失败', new Error('磁盘已满'))

  isDiskFull = false
  await workbench.savePage(page, { title: ' ', summary: ' ', content: ' 新正文 ' })
  expect(workbench.isEditing).toBe(false)
  expect(lastToast()).toEqual({ description: '页面已保存。' })
  expect(store.selectedWiki?.pages[0]).toMatchObject({
    title: '旧标题',
    summary: undefined,
    content: '新正文',
  })
})

test('what was typed before a cancel is found again, until the page has another text', async () => {
  const { workbench, store } = await openWorkbench()
  // Read anew at each use, so that the draft is compared with the page's present text.
  const page = () => workbench.page as WikiPageRecord
  const draft = () => workbench.draftOf(page())
  const typed = { title: '半个', summary: '', content: '' }
  workbench.keepDraft(page(), typed)
  workbench.cancelEditing(page())
  expect(draft()).toEqual(typed)
  // The text no longer equals the one remembered at the cancel, so the form offers the page's own
  // text.
  await store.updatePage('w', 'p', { content: '新正文' })
  expect(draft()).toEqual({ title: '旧标题', summary: '摘要', content: '新正文' })
})

test('a wiki without a name gets the usual one', async () => {
  const { workbench } = await openWorkbench()
  // A blank name first falls back to the selected wiki's name. Without a wiki the default applies.
  await workbench.deleteWiki()
  await workbench.createWiki({ name: ' ', gradeLevel: '', examSystem: '', goals: '' })
  expect(workbench.wiki?.name).toBe('个人学习诊断')
})

test('files that are chosen while a new wiki is being stored stay chosen', async () => {
  const { workbench } = await openWorkbench()
  // Not awaited on purpose: createWiki has already emptied the choice when it returns its promise,
  // so the next toggle falls into the time of storing.
  const creation = workbench.createWiki({ name: '几何', gradeLevel: '', examSystem: '', goals: '' })
  workbench.toggleFile('a')
  await creation
  expect(workbench.chosenFileIds).toEqual(['a'])
})

test('the chosen files stay chosen if the new wiki can not be stored', async () => {
  const failing = { 'file.saveWikiDataItem': () => Promise.reject(new Error('The disk is full')) }
  const { workbench } = await openWorkbench(failing)
  workbench.toggleFile('a')
  // The choice goes from ['a'] to [] at the start and back to ['a'] after the failure.
  await workbench.createWiki({ name: '几何', gradeLevel: '', examSystem: '', goals: '' })
  expect(workbench.chosenFileIds).toEqual(['a'])
})

test('what stands in an open form is kept until it is saved or left', async () => {
  const { workbench, openPage, session, onDisk } = await openWorkbench()
  // The trailing blank shows the difference: a draft is kept exactly as typed, a saved page is
  // trimmed.
  const typed = { title: '旧标题', summary: '摘要', content: '还没写完 ' }
  workbench.editPage()
  workbench.keepDraft(workbench.page as WikiPageRecord, typed)
  await session.flush() // The window does this when it closes.
  await session.reload()
  expect(onDisk().pages[0]).toMatchObject({ content: '', draft: typed })

  // A new Workbench has no page chosen and no form open. enterWiki finds the page by its unsaved
  // draft and opens the form again.
  const again = openPage()
  again.enterWiki()
  const page = again.page as WikiPageRecord
  expect([again.isEditing, again.draftOf(page)]).toEqual([true, typed])
  await again.savePage(page, typed)
  const [saved] = onDisk().pages
  expect([saved?.content, saved?.draft, again.isEditing]).toEqual(['还没写完', undefined, false])
})
