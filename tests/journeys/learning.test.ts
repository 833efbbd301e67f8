// From textbooks and exam papers to pages and graded practice: the real agent process, a service that answers by the
// schema it is given, and a real search in the sources.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { WikiRecord } from '../../ui/wiki/record'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import type { RunningApp } from '../running-app'
import { chapterOf } from '../stand-ins/learning-model'
import { type LearningService, startLearningService } from '../stand-ins/learning-service'
import { startChatService } from '../stand-ins/start-chat-service'

const RUN = { timeout: 240_000 } // Each question starts a process of the agent.

let service: LearningService
let embeddings: Awaited<ReturnType<typeof startChatService>>
beforeAll(async () => {
  ;[service, embeddings] = await Promise.all([startLearningService(), startChatService()])
})
beforeEach(() => {
  service.asked.length = 0
  service.change = () => undefined
})
afterAll(async () => {
  service.stop()
  await embeddings.stop()
})

const addServices = (page: Page) =>
  page.evaluate(
    async ([agentUrl, embeddingUrl]) => {
      const apiKey = 'sk-of-the-user'
      await SIVU.agent.createService({
        name: 'Tutor',
        apiKey,
        sdkBaseURL: agentUrl,
        models: [{ id: 'plain' }],
      })
      const models = [{ id: 'bow', type: 'embedding' as const }]
      await SIVU.agent.createService({ name: 'Words', apiKey, sdkBaseURL: embeddingUrl, models })
    },
    [service.url, embeddings.url] as const,
  )

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** As it lies on the disk. */
async function readWiki({ page }: RunningApp): Promise<WikiRecord> {
  const [wiki] = await page.evaluate(() => SIVU.file.getWikiData())
  return wiki as unknown as WikiRecord
}

async function createWiki(page: Page, ...names: string[]) {
  await page.getByRole('link', { name: 'Wiki' }).click()
  await button(page, '创建学习知识库').click()
  await button(page, '选择资料').click()
  for (const name of names) await page.getByRole('checkbox', { name }).click()
  await button(page, '添加选中资料').click()
  await button(page, '准备资料').click()
  await page.getByText(`已处理 ${names.length} 个资料，失败 0 个。`).waitFor()
}

test('a textbook, a note, a saved page and a lecture become pages of one group', async () => {
  const segment = (text: string, from: string, to: string) => ({ text, timestamps: { from, to } })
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
      ...{ name: 'lecture', media: Buffer.from('no sound') },
      parts: { transcriptInfo: [segment('第 4 章 whale', '00:00:01', '00:00:04')] },
    },
  ]
  const app = await startApp({ documents })
  const { page } = app
  await addServices(page)
  await createWiki(page, 'paper', 'notes', 'site', 'lecture')
  await page.getByRole('textbox', { name: '补充目标' }).fill('whale')
  await button(page, '生成页面').click()
  await page.getByText('已生成 6 个页面。').waitFor(RUN)

  const { question, context = '' } = service.asked.at(-1) ?? {}
  expect(question).toBe('sections')
  const fragments = service.asked.filter((one) => one.question === 'chapterCandidates')
  const missing = fragments.filter((one) => !context.includes(`"title":"${chapterOf(one.context)}"`))
  expect([fragments.length, missing.length]).toEqual([6, 0])
  expect(fragments[2]?.context.includes('chunkIndex: 3\ntotalChunks: 3')).toBe(true)
  expect(/lecture \(locator=00:00:01 - 00:00:04.*\n第 4 章 whale/.test(context)).toBe(true)
  const { pages, generationRequests } = await readWiki(app)
  expect(generationRequests).toMatchObject([{ status: 'completed', generatedPageIds: { length: 6 } }])
  for (const { title } of pages) {
    await page.getByRole('combobox', { name: '页面' }).click()
    await page.getByRole('option', { name: title }).click()
    await page.getByText(`当前页面：${title}`).waitFor()
  }
})
