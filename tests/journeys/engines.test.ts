// The built-in plugins: their installation, their updates and their screens.
import { execFile } from 'node:child_process'
import { cpSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { callEngine } from '../plugins/engine-calls'
import { card, newFolder, openPluginPage, openScreen } from '../plugins/plugin-page'

/** The title of each plugin, and a text that its screen shows once the engine has answered. */
const ENGINES = {
  'Speech recognition': /^whisper\.cpp/,
  'Voices of this computer': /^eSpeak NG$/,
  'Voices of your AI service': /^No AI service is set up yet/,
  'Qwen3-TTS on your server': /^No AI service is set up yet/,
  'Media download (yt-dlp)': /^\d{4}\.\d\d\.\d\d/,
  'PDF to Markdown': /^pdf\.js$/,
  'PDF translation': /^pdf-lib$/,
}

// Both starts share one user data folder, so the second start has to remember that this plugin was
// uninstalled, although the built-in plugins are on offer again.
test('all built-in plugins are installed at the first start; an uninstalled one comes back only by "Install"', async () => {
  const app = await startApp({ builtinPlugins: 'real' })
  const { page } = app
  await openPluginPage(page)
  for (const [title, shown] of Object.entries(ENGINES)) {
    // The exact match matters: by default Playwright finds substrings and ignores case, so "Not
    // installed" would match too.
    await card(page, title).getByText('Installed', { exact: true }).waitFor()
    await openScreen(page, title)
    await page.getByText(shown).first().waitFor()
    // Each round has to leave the screen it opened, because the next round looks for a card on the
    // page of plugins again.
    await page.getByRole('button', { name: 'Plugins' }).last().click()
  }
  const title = 'Voices of this computer'
  await card(page, title).getByRole('button', { name: 'Uninstall' }).press('Enter')
  await page
    .getByRole('dialog', { name: `Uninstall ${title}?` })
    .getByRole('button', { name: 'Uninstall' })
    .click()
  await card(page, title).getByText('Not installed').waitFor()
  await app.stop()

  const again = await startApp({ builtinPlugins: 'real', userData: app.userData })
  // This call comes before "Install" is pressed, so its failure shows that the restart alone did
  // not bring the plugin back.
  await expect(callEngine(again, 'SystemVoices', 'describeEngines')).rejects.toThrow('not installed')
  await openPluginPage(again.page)
  await card(again.page, title).getByRole('button', { name: 'Install' }).press('Enter')
  await card(again.page, title).getByText('Installed', { exact: true }).waitFor()
  expect(await callEngine(again, 'SystemVoices', 'describeEngines')).toMatchObject([{ name: 'Flite' }, {}])
})

test('a changed built-in plugin is updated for existing users, and an unchanged one keeps its version', async () => {
  const [source, builtinPlugins] = [join(newFolder(), 'sample'), newFolder()]
  // This path and the one of the packing script are relative, so the tests have to run from the
  // root of the project.
  cpSync('engines/system-voices', source, { recursive: true })
  const manifest = { pluginId: 'Sample', main: 'index.js', platforms: [process.platform] }
  writeFileSync(join(source, 'manifest.ts'), `export default ${JSON.stringify(manifest)}`)
  writeFileSync(join(source, 'screen.tsx'), 'export default () => null')
  // Changes nothing in the source but the word, packs it in a child process and returns the file
  // names in the output folder. The names carry the version, so comparing them compares versions.
  async function pack(word: string) {
    writeFileSync(join(source, 'index.ts'), `export const getInstance = () => ({ say: () => '${word}' })`)
    await promisify(execFile)(process.execPath, ['scripts/engines.mjs', 'pack', source, builtinPlugins])
    return readdirSync(builtinPlugins)
  }

  const first = await pack('old')
  expect(await pack('old')).toEqual(first)
  const app = await startApp({ builtinPlugins })
  expect(await callEngine(app, 'Sample', 'say')).toBe('old')
  await app.stop()

  // The list has exactly one entry, so the new package has taken the place of the old one instead
  // of lying beside it.
  expect(await pack('new')).toEqual([expect.stringMatching(/^Sample@3\.0\.\d+\.zevar$/)])
  // The old plugin is already installed in this folder, so only an update can make it say "new".
  const again = await startApp({ builtinPlugins, userData: app.userData })
  expect(await callEngine(again, 'Sample', 'say')).toBe('new')
})
