// The skill page of the settings, and the skills that the agent gets.
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { skillText, writeFiles } from '../../main/agent/testing/skill-folders'
import { startApp } from '../app'
import { packProbe } from '../plugins/pack-probe'
import { card, newFolder, openPluginPage } from '../plugins/plugin-page'
import { startAgentService } from '../stand-ins/agent-service'

/**
 * The width of 48 is what the test later reads from the loaded image. An image that failed to load
 * would give 0.
 */
const ICON =
  '<svg xmlns="http://www.w3.org/2000/svg" width="48" height="48"><circle cx="24" cy="24" r="16"/></svg>'

test('skills are imported, read, used and deleted; others come from a plugin and from Codex', async () => {
  const [builtinPlugins, otherRoot] = [newFolder(), newFolder()]
  const home = writeFiles(newFolder(), {
    '.codex/skills/apple/SKILL.md': skillText('apple'),
    '.codex/skills/apple/assets/apple.svg': ICON,
  })
  // The image in the text has a web address. The detail view is later expected to offer it as a
  // button and to contain no image element.
  const source = writeFiles(join(newFolder(), 'reading-notes'), {
    'SKILL.md': `${skillText('reading-notes')}\n\n![Plan](http://127.0.0.1:9/plan.png)`,
  })
  await packProbe(builtinPlugins)
  const service = await startAgentService()
  onTestFinished(service.stop)
  // The folder dialogs are answered in this order: an empty folder for the first import, the real
  // skill for the second, and another empty folder for the change of the skill folder. A further
  // dialog in between would shift the answers.
  const app = await startApp({
    builtinPlugins,
    env: { HOME: home },
    dialogs: [newFolder(), source, otherRoot],
  })
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  // The labels are compared as a whole list, so a missing skill, an extra one or another order
  // fails the check.
  const expectSkills = (...names: string[]) =>
    expect
      .poll(() => page.getByRole('article').evaluateAll((rows) => rows.map((row) => row.ariaLabel)))
      .toEqual(names)

  await openPluginPage(page)
  await card(page, 'Probe').hover()
  await button('Generate Skill').click()
  await page.getByText('Skill generated and installed').waitFor()
  await button('Skills').click()
  await expectSkills('plugin-probe')

  await button('Import Skill').click()
  await page.getByText('Selected folder does not contain SKILL.md').waitFor()
  await button('Import Skill').click()
  await expectSkills('plugin-probe', 'reading-notes')

  // The result is sent as the user message below, and makes the service answer with a call of the
  // Skill tool for the imported skill.
  const content = service.play({ tools: [['Skill', { skill: 'reading-notes' }]] })
  const reply = await page.evaluate(
    async ({ url, content }) => {
      await SIVU.agent.createService({
        name: 'Stand-in',
        apiKey: 'sk-test',
        sdkBaseURL: url,
        models: [{ id: 'lantern' }],
      })
      return SIVU.agent.streamChat({
        serviceId: 'stand-in',
        signalId: 'skills',
        messages: [{ role: 'user', content }],
      })
    },
    { url: service.url, content },
  )
  expect(reply).toMatchObject({ success: true })
  // The last request follows the tool call, so it carries the text of the skill back to the model.
  // The generated plugin skill must not appear in it, although the page lists it.
  const sent = JSON.stringify(service.requests.at(-1)?.body)
  expect(sent).toContain('Steps of reading-notes.')
  expect(sent).toContain('- document-qa: ')
  expect(sent).not.toContain('plugin-probe')
  expect(existsSync(join(home, '.claude'))).toBe(false)

  await page.getByLabel('Use Codex Skill Library').click()
  await expectSkills('plugin-probe', 'reading-notes', 'apple')
  const icon = card(page, 'apple').locator('img')
  await expect.poll(() => icon.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(48)
  // A skill from the Codex folder can be used here but not deleted.
  expect(await card(page, 'apple').getByRole('button', { name: 'Delete' }).count()).toBe(0)

  // The new folder is empty, so only the Codex skill is left. Resetting brings the others back,
  // which shows that the change did not delete them.
  await button('Change').click()
  await expectSkills('apple')
  await button('Reset to Default').click()
  await expectSkills('plugin-probe', 'reading-notes', 'apple')

  await page.getByRole('searchbox', { name: /^Search name/ }).fill('about read')
  await expectSkills('reading-notes')
  await card(page, 'reading-notes').getByRole('button').first().click()
  const detail = page.getByRole('region', { name: 'reading-notes' })
  await detail.getByRole('button', { name: /^Plan/ }).waitFor()
  expect(await detail.locator('img').count()).toBe(0)
  await detail.getByRole('button', { name: 'Delete' }).click()
  // The detail view has a Delete button too, so this one is looked up inside the dialog.
  await page.getByRole('dialog', { name: 'Confirm' }).getByRole('button', { name: 'Delete' }).click()
  // The search text is still in place, and the deleted skill was its only match.
  await page.getByText('No matching skills found').waitFor()
  // The folder of the imported skill is gone from the disk. The Codex skill is not here either, so
  // switching it on made no copy.
  expect(readdirSync(join(app.userData, 'agent-skills'))).toEqual(['plugin-probe'])
})
