// Converting a paper to Markdown beside its PDF, and translating that. Only the AI service is scripted.
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startApp } from '../app'
import { fixturePdf } from '../pdf-library'
import { addService, ENGINE_WAIT, openDocument } from '../pdf-translating'
import { newFolder } from '../plugins/plugin-page'
import { startChatService } from '../stand-ins/start-chat-service'

const TRANSLATES = 'Sivu.library/pdf/paper/extracted/translates.json'

const pane = (page: Page) => page.getByRole('tabpanel', { name: 'MD File' })
const button = (page: Page, name: string | RegExp) => pane(page).getByRole('button', { name, exact: true })

/**
 * This returns once the conversion is requested, not when it is done. If the document already has
 * Markdown, a question follows that the caller must confirm.
 */
async function convert(page: Page, pageRange?: string) {
  await page.getByRole('button', { name: 'to Markdown', exact: true }).click()
  const panel = page.getByRole('dialog')
  if (pageRange) {
    await panel.getByRole('radio', { name: 'Page Range' }).check()
    await panel.getByRole('textbox', { name: 'Page Range' }).fill(pageRange)
  }
  await panel.getByRole('button', { name: 'Convert to Markdown' }).click()
}

async function openPane(page: Page) {
  await page.getByRole('tab', { name: 'MD File' }).click()
  await pane(page).locator('.markdown-block').first().waitFor()
}

async function openTranslatePanel(page: Page) {
  await button(page, 'Translate').click()
  return page.getByRole('dialog')
}

/** Returns the visible paragraphs that are translated, each with its translation. */
const pairs = (page: Page) =>
  pane(page)
    .locator('.markdown-block--bilingual[data-block-type="text"]')
    .evaluateAll((blocks) => blocks.map((block) => [...block.children].map((part) => part.textContent)))

test('each paragraph of a converted paper is translated once, despite cut replies, a failure and a restart', async () => {
  const service = await startChatService()
  onTestFinished(() => void service.stop())
  const bundle = join(newFolder(), 'bundle.zip')
  const documents = [fixturePdf('paper'), fixturePdf('geometry')]
  const first = await startApp({ builtinPlugins: 'real', documents })
  let { page } = first
  await addService(page, 'My Service', service.url, 'plain+cut-at-3000+fail-at-2+pace-4')
  await openDocument(page, 'paper')
  await convert(page)
  await pane(page).locator('.markdown-block').first().waitFor(ENGINE_WAIT) // The panel opens by itself.

  // The block after the first page break belongs to page 2. Clicking it must move the PDF to that
  // page, which the page number shows.
  await pane(page).locator('.md-panel__page-break + *').first().click()
  await expect.poll(() => page.getByRole('textbox', { name: 'Page number' }).inputValue()).toBe('2')

  // The function reads the variable page when it is called, so after the restart it acts on the
  // new window.
  const confirm = (title: string, action: string) =>
    page.getByRole('dialog', { name: title }).getByRole('button', { name: action, exact: true }).click()
  let panel = await openTranslatePanel(page)
  await panel.getByRole('textbox', { name: /Terminology|Glossary/i }).fill('whale => 鲸')
  await panel.getByRole('button', { name: 'Translate', exact: true }).click()
  await page.getByRole('alert').waitFor()
  expect(JSON.stringify(await service.log())).toContain('whale => 鲸')
  // A translation that failed must not leave a stored result behind, not even a partial one under
  // this name.
  expect(existsSync(join(first.userData, TRANSLATES))).toBe(false)
  await page.close({ runBeforeUnload: true })
  await first.ended

  // The second start uses the same user data, so it can build on what the first attempt had
  // finished. The path given as a dialog answer is used later by the export.
  const app = await startApp({ builtinPlugins: 'real', userData: first.userData, dialogs: [bundle] })
  page = app.page
  await openDocument(page, 'paper')
  await openPane(page)
  panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: 'Translate', exact: true }).click()
  // The Cancel button shows that the translation is running. Only then does the test leave the
  // document, as the work has to go on while another one is open.
  await button(page, /^Cancel/).waitFor()
  await page.getByRole('link', { name: 'Home' }).click()
  await openDocument(page, 'geometry')
  await page.getByText('Translation successful').waitFor(ENGINE_WAIT)
  // The counts cover both runs. A set with just the number 1 means that no paragraph was sent
  // twice, neither because of a cut reply nor after the restart. An empty log would fail as well.
  expect(new Set(Object.values(await service.translated()))).toEqual(new Set([1]))
  expect(app.readJson(TRANSLATES)).toEqual([['zh_cn-my-service', expect.any(Array)]])

  await page.getByRole('tab', { name: 'paper' }).click()
  await openPane(page)
  // The original text of the first paragraph is kept. It tells later whether the whole paper or
  // just page 2 is shown.
  const [[title] = []] = await pairs(page)
  panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: /^Translation History/ }).click()
  await panel.getByRole('button', { name: 'Export' }).click()
  await page.getByRole('menuitem', { name: 'Bilingual' }).click()
  await page.getByText('Exported', { exact: true }).waitFor()
  const markdown = execFileSync('unzip', ['-p', bundle, 'paper-bilingual.md'], { encoding: 'utf8' })
  expect(markdown).toContain(`译：${title}`)
  const pictures = markdown.match(/images\/[^)]+/g) ?? []
  // Without this check a text that has no pictures would pass the next one, since every list
  // contains the empty list.
  expect(pictures).not.toEqual([])
  expect(execFileSync('unzip', ['-Z1', bundle], { encoding: 'utf8' }).split('\n')).toEqual(
    expect.arrayContaining(pictures),
  )
  await page.keyboard.press('Escape')
  const expectWholeText = async () => {
    // The clipboard is emptied first. Otherwise text left by an earlier call could pass for a new
    // copy.
    await page.evaluate(() => navigator.clipboard.writeText(''))
    await button(page, 'Copy Text').click()
    await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(markdown)
  }
  await expectWholeText()

  await convert(page, '2')
  await confirm('Convert again?', 'Convert to Markdown')
  // While no pairs are shown, the fallback equals the title and the poll goes on. It ends when
  // page 2 supplies another first paragraph.
  await expect.poll(async () => (await pairs(page))[0]?.[0] ?? title, ENGINE_WAIT).not.toBe(title)
  // The paragraphs of page 2 must have their translations right away, before any new translation
  // is asked for.
  for (const [original, translation] of await pairs(page)) expect(translation).toBe(`译：${original}`)

  panel = await openTranslatePanel(page)
  await panel.getByRole('button', { name: 'Translate', exact: true }).click()
  await confirm('Translate again?', 'Retranslate')
  // A count of 2 proves that the confirmed retranslation really sends a paragraph again instead of
  // using the stored one. The Translate button comes back when the work is over.
  await expect.poll(async () => Object.values(await service.translated())).toContain(2)
  await button(page, 'Translate').waitFor(ENGINE_WAIT)
  const translated = await service.translated()
  await convert(page)
  await page.getByText('This replaces the existing Markdown.', { exact: true }).waitFor() // No page will be missing.
  await confirm('Convert again?', 'Convert to Markdown')
  await expect.poll(async () => (await pairs(page))[0]?.[0], ENGINE_WAIT).toBe(title)
  await expectWholeText()
  // After the whole paper is converted again, the text is complete and the counts haven't changed.
  // The translations of all pages, also those missing in between, came from what was stored.
  expect(await service.translated()).toEqual(translated)
})
