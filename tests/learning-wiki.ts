// Steps in the learning wiki, with a stand-in for the model that answers by the schema of each question.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, vi } from 'vitest'
import type { WikiRecord } from '../ui/wiki/record'
import type { RunningApp } from './running-app'
import { startLearningService } from './stand-ins/learning-service'
import { startChatService } from './stand-ins/start-chat-service'

/** For one question to the agent, which starts a process for it. */
export const RUN = { timeout: 200_000 }

/** Call it at the top of a test file. The sources are searched for the words "whale", "engine" and "tax". */
export function withLearningServices() {
  // Each test asks about a dozen questions, one after the other, which take up to a minute each on a busy machine. A step
  // that hangs fails earlier, in `generate`.
  vi.setConfig({ testTimeout: 900_000 })
  const services = {} as {
    tutor: Awaited<ReturnType<typeof startLearningService>>
    words: Awaited<ReturnType<typeof startChatService>>
  }
  beforeAll(async () => {
    services.tutor = await startLearningService()
    services.words = await startChatService()
  })
  beforeEach(() => {
    services.tutor.asked.length = 0
    services.tutor.change = () => undefined
  })
  afterAll(async () => {
    services.tutor.stop()
    await services.words.stop()
  })
  const add = (page: Page) =>
    page.evaluate(
      async ([tutor, words]) => {
        const apiKey = 'sk-of-the-user'
        const plain = { name: 'Tutor', apiKey, sdkBaseURL: tutor, models: [{ id: 'plain' }] }
        await SIVU.agent.createService(plain)
        const models = [{ id: 'bow', type: 'embedding' as const }]
        await SIVU.agent.createService({ name: 'Words', apiKey, sdkBaseURL: words, models })
      },
      [services.tutor.url, services.words.url] as const,
    )
  return Object.assign(services, { add })
}

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** Returns the stored wiki. */
export async function readWiki({ page }: RunningApp): Promise<WikiRecord> {
  const [wiki] = await page.evaluate(() => SIVU.file.getWikiData())
  return wiki as unknown as WikiRecord
}

export async function createWiki(page: Page, ...sources: string[]) {
  await page.getByRole('link', { name: 'Wiki' }).click()
  await page.getByRole('button', { name: /^高级设置/ }).click()
  await page.getByPlaceholder(/^长期目标/).fill('whale') // A diagnosis searches for the goals.
  await button(page, '创建学习知识库').click()
  await button(page, '选择资料').click()
  for (const name of sources) await page.getByRole('checkbox', { name }).click()
  await button(page, '添加选中资料').click()
  await button(page, '准备资料').click()
  await page.getByText(`已处理 ${sources.length} 个资料，失败 0 个。`).waitFor(RUN)
}

/**
 * Starts a run, and waits until it has succeeded or failed. A run asks a dozen questions, so only the time of each step
 * is limited.
 */
export async function generate(page: Page, need = 'whale') {
  await page.getByRole('textbox', { name: '补充目标' }).fill(need)
  await button(page, '生成页面').click()
  await button(page, '停止').waitFor()
  const status = page.getByRole('status').filter({ has: button(page, '停止') })
  const readStep = () => status.allTextContents()
  for (let step = await readStep(); step.length; step = await readStep())
    await expect.poll(readStep, RUN).not.toEqual(step)
}

export async function openPage(page: Page, title: string) {
  await page.getByRole('combobox', { name: '页面' }).click()
  await page.getByRole('option', { name: title }).first().click()
  await page.getByText(`当前页面：${title}`).waitFor()
}
