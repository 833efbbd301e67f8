// Questions to the agent: the real SDK and its real process, and a service that answers by script.
import { spawnSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { AgentServiceInput } from '../../bridge/ai'
import { TURN } from '../agent-tool-turn'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { agentProcessesOf, isRunning } from '../processes'
import type { RunningApp } from '../running-app'
import { type AgentServiceStandIn, startAgentService } from '../stand-ins/agent-service'
import { startChatService } from '../stand-ins/start-chat-service'

const KEY = 'sk-of-the-user'
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='

let service: AgentServiceStandIn
beforeAll(async () => {
  service = await startAgentService()
})
beforeEach(() => {
  service.requests.length = 0
})
afterAll(() => service.stop())

const addService = (page: Page, sdkBaseURL = service.url, more: Partial<AgentServiceInput> = {}) =>
  page.evaluate((service) => SIVU.agent.createService(service), {
    name: 'Stand-in',
    apiKey: KEY,
    sdkBaseURL,
    models: [{ id: 'plain' }],
    ...more,
  })

const question = (page: Page) => page.getByRole('textbox', { name: 'Enter your question...' })
const answer = (page: Page, text: string) => page.getByRole('log').getByText(text, { exact: true })
const lastRequest = () => JSON.stringify(service.requests.at(-1)?.body)

async function ask(page: Page, text: string) {
  await page.getByRole('button', { name: 'plain', exact: true }).waitFor()
  await question(page).fill(text)
  await expect.poll(() => page.getByRole('button', { name: 'Send' }).isEnabled()).toBe(true)
  await question(page).press('Enter')
}

const pastePicture = (page: Page) =>
  question(page).evaluate((field, base64) => {
    const clipboardData = new DataTransfer()
    const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))
    clipboardData.items.add(new File([bytes], 'pixel.png', { type: 'image/png' }))
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, PIXEL)

async function followUpAfterRestart(userData: string, text: string) {
  const app = await startApp({ userData })
  await app.page.getByRole('article').filter({ hasText: 'geometry' }).click()
  await app.page.getByRole('log').getByText('Draw a mind map').waitFor()
  await ask(app.page, `And then? ${service.play({ text })}`)
  await answer(app.page, text).waitFor(TURN)
  await app.page.getByRole('button', { name: 'Send' }).waitFor(TURN)
  await app.stop()
}

test('the agent works on a question about a PDF, and remembers the chat after a restart', async () => {
  const app = await startApp({ documents: [fixturePdf('geometry')] })
  const { page, userData } = app
  await addService(page)
  await page.getByRole('article').click()
  await page.getByRole('button', { name: 'Ask full text' }).click()
  await pastePicture(page)
  await page.getByText('pixel.png').waitFor()

  const todos = (status: string) => [{ content: 'Study the paper', status, activeForm: 'Studying the paper' }]
  const reading = service.play(
    { tools: [['mcp__sivu_docs__doc_read', { fileId: 'geometry' }]] },
    { text: 'Notes.' },
  )
  const script = service.play(
    { think: 'I should read it first.', tools: [['TodoWrite', { todos: todos('in_progress') }]] },
    { tools: [['Agent', { subagent_type: 'doc-reader', description: 'Collect notes', prompt: reading }]] },
    async () => {
      await page.getByText('Study the paper').waitFor()
      return { text: 'I have read it.', tools: [['Skill', { skill: 'document-mindmap' }]] }
    },
    { tools: [['TodoWrite', { todos: todos('completed') }]] },
    { text: '```mindmap\n# Geometry\n## Triangles\n- angles\n```' },
  )
  await ask(page, `Draw a mind map ${script}`)
  await page.getByRole('img', { name: 'Mind Map' }).getByText('Triangles').waitFor(TURN)
  await page.getByRole('button', { name: 'Send' }).waitFor(TURN)
  expect(JSON.stringify(service.requests)).toContain('Front matter line 5')
  expect(lastRequest()).toContain('"media_type":"image/png"')
  expect(service.toolResults().filter(({ isError }) => isError)).toEqual([])
  await app.stop()

  await followUpAfterRestart(userData, 'Resumed.')
  expect(lastRequest()).toContain('Collect notes') // Only the agent's own record of the chat contains this.
  rmSync(join(userData, 'agent-home'), { recursive: true })
  await followUpAfterRestart(userData, 'Recovered.')
  expect(lastRequest()).toMatch(/Legacy conversation context.*Resumed\./)
})

test('with a service that knows only the OpenAI format, the chat offers normal mode, and the menu leads back', async ({
  onTestFinished,
}) => {
  const plainService = await startChatService()
  onTestFinished(() => void plainService.stop())
  const { page } = await startApp()
  await addService(page, plainService.url)
  await page.getByText('Chat', { exact: true }).click()
  await ask(page, 'Why?')
  const log = page.getByRole('log')
  await log.getByText('Try normal mode').waitFor(TURN)
  await log.getByRole('button', { name: 'Normal Mode' }).click()
  await log.getByRole('button', { name: 'Retry' }).click()
  await log.getByText('The whale answers.').waitFor()

  await page.getByRole('button', { name: 'Normal Mode' }).click()
  await page.getByRole('menuitem', { name: 'Agent Mode' }).click()
  await page.getByRole('button', { name: 'Agent Mode' }).waitFor()
})

test('the agent gets the chat as it is shown, whatever was deleted, stopped, asked in normal mode or refused', async ({
  onTestFinished,
}) => {
  const blind = await startAgentService()
  onTestFinished(() => blind.stop())
  blind.limits.isBlind = true
  const { page, userData } = await startApp()
  await addService(page)
  await addService(page, blind.url, { name: 'Blind' })
  await page.getByText('Chat', { exact: true }).click()
  const log = page.getByRole('log')
  const askAgent = async (text: string, reply: string, from = service) => {
    await ask(page, `${text} ${from.play({ think: 'Hm.', text: reply })}`)
    await answer(page, reply).waitFor(TURN)
    await page.getByRole('button', { name: 'Send' }).waitFor(TURN)
  }
  const filesWith = (text: string) =>
    spawnSync('grep', ['-rl', text, join(userData, 'agent-home')]).stdout.toString()

  await askAgent('My secret', 'A first answer')
  expect(filesWith('My secret')).toContain('.jsonl')
  await log.getByRole('button', { name: 'Delete' }).first().click()
  await expect.poll(() => filesWith('My secret')).toBe('')

  await page.getByRole('button', { name: 'Agent Mode' }).click()
  await page.getByRole('menuitem', { name: 'Normal Mode' }).click()
  await ask(page, 'A plain question')
  await log.getByText('A plain answer.').waitFor()
  await page.getByRole('button', { name: 'Normal Mode' }).click()
  await page.getByRole('menuitem', { name: 'Agent Mode' }).click()

  await ask(page, service.play({ text: 'Half an answer', end: 'hang' }))
  await answer(page, 'Half an answer').waitFor(TURN)
  await page.getByRole('button', { name: 'Stop' }).click()
  await askAgent('Continue', 'The other half')
  expect(lastRequest()).toMatch(/A first answer.*A plain question.*A plain answer.*Half an answer.*Continue/)
  expect(lastRequest()).not.toContain('My secret')

  await page.getByRole('button', { name: 'plain', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Blind' }).hover()
  await page.getByRole('menuitem', { name: 'plain', exact: true }).click()
  await pastePicture(page)
  await page.getByText('pixel.png').waitFor()
  await askAgent('What is this?', 'A pixel', blind)
  await log.getByText('refused with the picture “pixel.png”').waitFor()
  const sent = () => JSON.stringify(blind.requests.at(-1)?.body.messages)
  expect(sent()).toContain('The other half')

  blind.limits.maxChars = sent().length
  await log.getByRole('button', { name: 'Delete' }).first().click() // else the agent would try its session first
  await askAgent('And a last question', 'The end', blind)
  await log.getByText('oldest messages were left out').waitFor()
  expect(sent()).toContain('A pixel')
})

/** Returns the ids of the agent's processes once half an answer is in the window. */
async function beginAnswer({ page, host }: RunningApp, text: string): Promise<number[]> {
  await ask(page, service.play({ text, end: 'hang' }))
  await answer(page, text).waitFor(TURN)
  const ids = () => agentProcessesOf(host.pid ?? 0)
  await expect.poll(ids).toHaveLength(1) // A program that the agent starts has its name for a moment.
  return ids()
}

async function expectEnded(processIds: number[]) {
  await expect.poll(() => processIds.filter(isRunning)).toEqual([])
  await expect.poll(() => service.requests.at(-1)?.end).toBe('closed')
}

test('Stop, a reload, quitting and a kill of the host each end the answer and the process of the agent', async () => {
  const app = await startApp()
  await addService(app.page)
  await app.page.getByText('Chat', { exact: true }).click()

  const stopped = await beginAnswer(app, 'Before Stop')
  await app.page.getByRole('button', { name: 'Stop' }).click()
  await expectEnded(stopped)
  const reloaded = await beginAnswer(app, 'Before the reload')
  await app.page.reload()
  await expectEnded(reloaded)
  const quit = await beginAnswer(app, 'Before quitting')
  await app.stop()
  await expectEnded(quit)

  const next = await startApp({ userData: app.userData })
  await next.page.getByText('Chat', { exact: true }).first().click()
  const killed = await beginAnswer(next, 'Before the kill')
  next.host.kill('SIGKILL')
  await expectEnded(killed)
  expect(app.output + next.output).not.toContain(KEY)
})

test('when no service works in agent mode, the empty chat says so and offers normal mode', async () => {
  const { page } = await startApp()
  await page.evaluate((service) => SIVU.agent.createService(service), {
    name: 'Stand-in',
    apiKey: KEY,
    sdkBaseURL: service.url,
    models: [{ id: 'plain', supportsTools: false }],
  })
  await page.getByText('Chat', { exact: true }).click()
  await page.getByText('None of your services works in agent mode').waitFor()
  await page.getByRole('button', { name: 'Normal Mode' }).click()
  await page.getByRole('button', { name: 'plain', exact: true }).waitFor()
})
