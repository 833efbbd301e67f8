// From textbooks and exam papers to pages and graded practice, with the real agent process.
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { button, createWiki, generate, openPage, RUN, readWiki, withLearningServices } from '../learning-wiki'
import { fixturePdf } from '../pdf-library'
import { chapterOf } from '../stand-ins/learning-model'

/**
 * Runs whole generations through the window and reads the resulting wiki back. The first test
 * traces how the text of four kinds of document reaches the model, using the questions that
 * `services.tutor` records. The second runs the same exam paper twice in one app and compares the
 * two wikis, so its second half depends on the answer, the grade and the edited page that the
 * first half leaves.
 */
const services = withLearningServices()

test('a textbook, a note, a saved page and a lecture become pages of one group', async () => {
  const segment = (text: string, from: string, to: string) => ({ text, timestamps: { from, to } })
  // Each document carries its text differently: in a PDF, as plain text, as the `content` part of
  // a saved page, and as a transcript. The saved page's own text is just "archive" and the lecture
  // has no sound, so their chapters can come from the parts alone.
  const documents = [
    fixturePdf('paper'),
    { name: 'notes', text: '# 第 2 章 方程\n\n未知数和等式。' },
    {
      name: 'site',
      text: 'archive',
      classify: 'link' as const,
      parts: { content: '第 3 章 函数\n\n图像。' },
    },
    {
      name: 'lecture',
      media: Buffer.from('no sound'),
      parts: { transcriptInfo: [segment('第 4 章 whale', '00:00:01', '00:00:04')] },
    },
  ]
  const app = await startApp({ documents })
  const { page } = app
  await services.add(page)
  await createWiki(page, 'paper', 'notes', 'site', 'lecture 已转录')
  await generate(page)

  const { question, context = '' } = services.tutor.asked.at(-1) ?? {}
  expect(question).toBe('sections')
  const fragments = services.tutor.asked.filter((one) => one.question === 'chapterCandidates')
  // `chapterOf` gives the title that belongs to a fragment. Each must appear in the last question,
  // or a chapter was lost on the way.
  const missing = fragments.filter((one) => !context.includes(`"title":"${chapterOf(one.context)}"`))
  // Six fragments are three from the paper and one from each of the other documents.
  expect([fragments.length, missing.length]).toEqual([6, 0])
  expect(fragments[2]?.context.includes('chunkIndex: 3\ntotalChunks: 3')).toBe(true)
  // A dot does not match a line break, so the transcript text must directly follow the line with
  // its times.
  expect(/lecture \(locator=00:00:01 - 00:00:04.*\n第 4 章 whale/.test(context)).toBe(true)
  const { pages, generationRequests } = await readWiki(app)
  expect(generationRequests).toMatchObject([{ status: 'completed', generatedPageIds: { length: 6 } }])
  for (const { title } of pages) await openPage(page, title)
})

test('an exam paper becomes a diagnosis and practice; a second run keeps all pages, answers and grades', async () => {
  const app = await startApp({ documents: [{ name: '期中试卷', text: '1/2 + 1/3 = 2/5 whale' }] })
  const { page } = app
  await services.add(page)
  await createWiki(page, '期中试卷')
  const practise = async (answer: string) => {
    await page.getByRole('radio', { name: '试卷诊断巩固' }).click()
    await generate(page)
    await openPage(page, '分数 · 配套练习')
    await page.getByRole('textbox', { name: '学生作答：训练 1' }).fill(answer)
    await button(page, '提交评审').click()
    await page.getByText('已评审 1 道题，正确 1 道。').last().waitFor(RUN)
    return readWiki(app)
  }
  const first = await practise('5/6')
  const trained = first.practiceItems.find(({ submittedAnswer }) => submittedAnswer === '5/6')
  // The node is fixed by the answer of the first run, whichever wiki is passed in, so both runs
  // are compared on the same one.
  const masteryOf = (wiki: typeof first) =>
    wiki.knowledgeNodes.find(({ nodeId }) => nodeId === trained?.knowledgeNodeIds[0])?.masteryHistory
  // `closeTo` allows for floating-point rounding in the second score.
  expect(masteryOf(first)?.map(({ masteryScore }) => masteryScore)).toEqual([0.58, expect.closeTo(0.6824)])

  await openPage(page, '期中诊断')
  await button(page, '编辑页面').click()
  await page.getByRole('textbox', { name: 'Markdown 正文' }).fill('我自己的总结')
  await button(page, '保存').click()
  await page.getByText('页面已保存。').waitFor()

  const second = await practise('第二次')
  const ids = second.pages.map(({ pageId }) => pageId)
  // Lists the lost pages instead of counting them, so a failure shows which ones are gone.
  expect(first.pages.filter(({ pageId }) => !ids.includes(pageId))).toEqual([])
  // Editing the diagnosis by hand turned it into a note, and the second run must not write over
  // it.
  expect(second.pages.find(({ content }) => content === '我自己的总结')?.pageKind).toBe('manual_note')
  // Questions without a submitted answer add nothing to the list.
  const answers = second.practiceItems.flatMap(({ submittedAnswer }) => submittedAnswer ?? [])
  expect(answers.sort()).toEqual(['5/6', '第二次'])
  // The second run neither clears this history nor adds its own grade to it.
  expect(masteryOf(second)).toHaveLength(2)
})
