// Typed answers and finished steps are kept when the model or the service fails, and when the application ends.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { startApp } from '../app'
import { button, createWiki, generate, openPage, RUN, readWiki, withLearningServices } from '../learning-wiki'
import { writeLibrary } from '../pdf-library'
import { agentProcessesOf } from '../processes'

/**
 * Drives the running app through failures of the tutor model and of the application itself, then
 * checks what the wiki still holds. Both tests share `services`: `tutor.change` decides how the
 * next questions are answered, and `tutor.asked` records them. The first test runs three
 * generations in one app, each building on what the one before left behind. The second starts the
 * app three times on one user data folder, so whatever it reads after a start must have reached
 * the disk. Its steps depend on their order, since each expected set of answers includes the
 * earlier edits.
 */
const services = withLearningServices()

/**
 * The 7000 letters make each chapter long enough that three of them are asked about in separate
 * chunks, which the answers below tell apart by `chunkIndex`.
 */
const chapter = (number: number) => `第 ${number} 章 whale ${'x'.repeat(7000)}`
const notes = (...numbers: number[]) => ({ name: 'notes', text: numbers.map(chapter).join('\n\n') })

test('valid parts of bad answers are used; a failed service ends the run, and the next run continues it', async () => {
  const app = await startApp({ documents: [notes(1, 2, 3)] })
  const { page } = app
  const { tutor } = services
  // Reading also empties the record, so each call returns the questions since the last one. The
  // later wait for exactly one question relies on this.
  const questions = () => tutor.asked.splice(0).map(({ question }) => question)
  // Index 0 is the newest request: the last check of this test finds the stopped run there, not
  // the completed one before it.
  const latestRequest = async () => (await readWiki(app)).generationRequests[0]
  await services.add(page)
  await createWiki(page, 'notes')

  tutor.change = (question, context) => {
    if (question === 'chapterCandidates' && context.includes('chunkIndex: 3'))
      return { status: 429, message: 'Slow down' }
    if (question !== 'chapterCandidates' || !context.includes('chunkIndex: 2')) return undefined
    // The JSON sits between a greeting and a farewell, and must still count as read: the next run
    // asks about one chunk, not two.
    return { text: 'Here it is:\n```json\n{"chapterCandidates":[{"title":"第 2 章"}]}\n```\nGood luck!' }
  }
  await generate(page)
  expect(new Set(questions())).toEqual(new Set(['chapterCandidates'])) // The agent itself repeats a refused one.
  expect(await latestRequest()).toMatchObject({
    status: 'failed',
    note: expect.stringContaining('Slow down'),
  })
  await page.getByText('Slow down').last().waitFor()

  tutor.change = (question) => {
    if (question === 'chapterCandidates') return { text: 'I cannot help with that.', stopReason: 'refusal' }
    if (question === 'chapters') return { text: '{"chapters":[{"title":"第 1' }
    // Every value has a wrong type. The object cannot serve as a title, so the page gets a
    // numbered one, while the summary 7 becomes the text "7".
    return question === 'sections'
      ? { text: '{"sections":[{"sectionTitle":{"a":1},"summary":7,"exercises":[3]}]}' }
      : undefined
  }
  await generate(page)
  // One `chapterCandidates` is enough because the answers for chunks 1 and 2 were kept from the
  // failed run. Chunk 3 is refused this time, which costs one fragment and does not end the run.
  expect(questions()).toEqual(['chapterCandidates', 'chapters', 'sections'])
  expect(await latestRequest()).toMatchObject({ status: 'completed', note: '有 1 个片段未能读取。' })
  const { pages } = await readWiki(app)
  expect(pages.map(({ title, summary }) => [title, summary])).toContainEqual(['小节 1 · 复习页', '7'])
  expect(JSON.stringify(pages)).not.toMatch(/\[object|NaN/)

  // The answer begins but does not end, which keeps the run open until it is stopped.
  tutor.change = () => ({ text: 'Let me think', end: 'hang' })
  await page.getByRole('textbox', { name: '补充目标' }).fill('whale again')
  await button(page, '生成页面').click()
  await expect.poll(() => tutor.asked.length, RUN).toBe(1)
  app.host.kill('SIGSTOP') // The button must not wait for the host, which has yet to end the agent.
  await button(page, '停止').click()
  await button(page, '停止').waitFor({ state: 'hidden' })
  // A frozen host can neither end its agent nor record the stop, so it has to go on before the two
  // polls below.
  app.host.kill('SIGCONT')
  await expect.poll(() => agentProcessesOf(app.host.pid ?? 0)).toEqual([])
  await expect.poll(latestRequest).toMatchObject({ status: 'failed', note: '已停止。' })
  expect((await readWiki(app)).pages).toEqual(pages)
})

/** Writes a page with three questions into the first workspace, and a second workspace "Other". */
function createUserData() {
  const userData = mkdtempSync(join(inject('userDataFolders'), 'data-'))
  writeLibrary(userData, [notes(1)])
  const [library, other] = [join(userData, 'Sivu.library'), join(userData, 'Other.library')]
  mkdirSync(other)
  mkdirSync(join(library, 'wiki-data'))
  const workspaces = [
    { workspaceId: 'bench', name: 'Bench', path: library, isCurrent: true },
    { workspaceId: 'other', name: 'Other', path: other, isCurrent: false },
  ]
  // `writeFileSync` creates no folders, so `writeLibrary` has to run before this.
  writeFileSync(join(userData, 'SivuData/workspace/workspace.json'), JSON.stringify(workspaces))
  const practiceItems = ['1', '2', '3'].map((practiceId) => ({
    practiceId,
    prompt: `问题 ${practiceId}`,
    answer: '答案',
  }))
  const pages = [
    { pageId: 'practice', title: '练习', pageKind: 'practice_pack', practiceItemIds: ['1', '2', '3'] },
    { pageId: 'note', title: '笔记', pageKind: 'manual_note', content: '文字' },
  ]
  // The source counts as indexed, so the second test can start a generation without preparing the
  // material first.
  const sources = [{ fileId: 'notes', status: 'indexed', lastIndexedAt: Date.now() }]
  const wiki = { wikiId: 'w', name: '数学', sources, sourceFileIds: ['notes'], practiceItems, pages }
  const file = join(library, 'wiki-data/w.json')
  writeFileSync(file, JSON.stringify(wiki))
  return { userData, file }
}

const answerField = (page: Page, number: number) =>
  page.getByRole('textbox', { name: `学生作答：训练 ${number}` })

async function openPractice(page: Page) {
  await page.getByRole('link', { name: 'Wiki' }).click()
  await openPage(page, '练习')
}

const shownAnswers = (page: Page) =>
  Promise.all([1, 2, 3].map((number) => answerField(page, number).inputValue()))

test('typed answers survive failures, a workspace switch, a failed save, a closed window and a kill', async () => {
  const { userData, file } = createUserData()
  const app = await startApp({ userData })
  const { page } = app
  const { tutor } = services
  await services.add(page)
  await openPractice(page)
  for (const number of [1, 2, 3]) await answerField(page, number).fill(`作答 ${number}`)
  await button(page, '提交评审').first().click()
  await page.getByText('已评审 1 道题，正确 1 道。').waitFor(RUN)
  tutor.change = () => ({ status: 500, message: 'Out of order' })
  await button(page, '提交评审').nth(1).click()
  await page.getByText('Out of order').waitFor(RUN)
  await openPage(page, '笔记')
  await openPage(page, '练习')
  expect(await shownAnswers(page)).toEqual(['作答 1', '作答 2', '作答 3'])

  const switchTo = async (current: string, next: string) => {
    await button(page, current).click()
    await page.getByRole('menuitem', { name: next, exact: true }).click()
  }
  tutor.change = () => ({ text: 'Let me think', end: 'hang' })
  await button(page, '生成页面').click()
  await button(page, '停止').waitFor()
  // Nothing waits between this edit and the switch, so the switch itself must not lose text typed
  // a moment before.
  await answerField(page, 3).fill('作答 3，更好')
  await switchTo('Bench', 'Other')
  // The hanging generation is why the switch asks. The way back has no such question, as the run
  // has ended by then.
  await page.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click()
  await button(page, 'Other').waitFor()
  // The other workspace stays empty: neither the draft nor the stopped run was written into it.
  expect(await page.evaluate(() => SIVU.file.getWikiData())).toEqual([])
  await switchTo('Other', 'Bench')
  await button(page, 'Bench').waitFor() // The switch ends on the home page.
  await openPractice(page)
  expect(await shownAnswers(page)).toEqual(['作答 1', '作答 2', '作答 3，更好'])
  expect((await readWiki(app)).generationRequests).toMatchObject([{ status: 'failed', note: '已停止。' }])

  await button(page, '生成页面').click()
  // The tutor still hangs. Killing the host before the run is recorded as running would leave the
  // next start nothing to mark as interrupted.
  await expect.poll(async () => (await readWiki(app)).lastRun?.status).toBe('running')
  // SIGKILL cannot be caught, so the host has no chance to save anything on its way out.
  app.host.kill('SIGKILL')
  await app.ended

  const restarted = await startApp({ userData })
  await openPractice(restarted.page)
  expect(await shownAnswers(restarted.page)).toEqual(['作答 1', '作答 2', '作答 3，更好'])
  await restarted.page.getByText('已中断。').waitFor()
  await expect.poll(async () => (await readWiki(restarted)).lastRun?.status).toBe('failed')

  rmSync(file)
  // A folder with something in it takes the place of the wiki file, so that it cannot be written
  // or replaced.
  mkdirSync(join(file, 'in the way'), { recursive: true })
  await answerField(restarted.page, 2).fill('满了也在')
  await restarted.page.getByText('Save failed').waitFor()
  rmSync(file, { recursive: true })
  await answerField(restarted.page, 1).fill('最后一个字')
  // Playwright does not wait for the window to close when `beforeunload` handlers run, hence the
  // wait for the end of the app.
  await restarted.page.close({ runBeforeUnload: true })
  await restarted.ended
  const last = await startApp({ userData })
  await openPractice(last.page)
  // Answer 2 was typed while saving failed, and answer 1 just before the window closed. Both had
  // to be written once the path was free again; answer 3 dates from before the switch.
  expect(await shownAnswers(last.page)).toEqual(['最后一个字', '满了也在', '作答 3，更好'])
})
