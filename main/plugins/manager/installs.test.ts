/*
 * Drives the plugin manager end to end: packages are really packed, installed from disk or from a
 * local file server, and then judged by the returned result, the folders left on disk and what the
 * running probe plugin says about itself. The plugin folder is shared by the tests and emptied
 * before each one, while the served folder and its server last for the whole run. What a test puts
 * into the plugin folder before it starts a host is what the manager finds at start. Several tests
 * start a second host over the same folder, to check what survives a restart.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { PluginManifest } from '../../../bridge/plugins'
import { startFileServer } from '../../../tests/plugins/file-server'
import { installProbe, packProbe } from '../../../tests/plugins/pack-probe'
import { getAppPaths, readProcessOutput, resolveUserDataPath, sevenZipPath, userDataFolder } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { sha256File } from '../../library'
import { builtinPlugins } from '../catalogue'
import { newFolder, startPluginHost } from '../testing/plugin-host'
import { getAvailablePlugins, PluginManager } from '.'

ownUserData()
for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()

// The plugin folder is a link, and lies below a package of ES modules. Both affect how Node.js loads the plugins.
const pluginFolder = getAppPaths().aiPlugin.path
// Node.js takes the module type of a `.js` file from the nearest package.json above it, so code
// that uses `module.exports` fails wherever this one applies.
writeFileSync(resolveUserDataPath('package.json'), '{"type":"module"}')
// The link needs the path to be free. Without `force` this throws if the folder is missing, so it
// has to exist by now.
rmSync(pluginFolder, { recursive: true })
// Node.js resolves a module to its real path by default, so loaded plugin code can be cached under
// the link's target, where a lookup by `pluginFolder` would miss it.
symlinkSync(newFolder(), pluginFolder)
beforeEach(() => {
  // Only the contents go, so the link itself stays in place for the next test.
  for (const name of readdirSync(pluginFolder)) rmSync(join(pluginFolder, name), { recursive: true })
})

const served = newFolder()
const server = await startFileServer(served)
afterAll(() => server.stop())

/** Returns the version folders and everything that an install has left behind. */
const folders = () => readdirSync(pluginFolder).filter((name) => /@|^_/.test(name))

/**
 * `JSON.stringify` drops keys that are undefined, so `{ version: undefined }` gives a manifest
 * without a version. The default 2.0.0 is newer than the installed 1.0.0, so a refusal comes from
 * the field under test.
 */
const withManifest = (fields: object) => ({
  'manifest.json': JSON.stringify({
    pluginId: 'Probe',
    version: '2.0.0',
    main: 'index.js',
    platforms: [process.platform],
    ...fields,
  }),
})

/** Packs files with 7-Zip directly, because `packProbe` rejects invalid manifests. */
async function packAnyway(files: Record<string, string>): Promise<string> {
  const folder = newFolder()
  // The empty `index.js` comes first so that a test's own file of that name would win. A manifest
  // is packed only if the caller passes one.
  for (const [name, text] of Object.entries({ 'index.js': '', ...files }))
    writeFileSync(join(folder, name), text)
  const path = join(served, `${basename(folder)}.zevar`)
  // Packing "." from inside the folder puts the files at the root of the archive, and `-tzip`
  // fixes the format whatever the extension is.
  await readProcessOutput(sevenZipPath, ['a', '-tzip', path, '.'], { cwd: folder })
  return path
}

/**
 * The digest is that of the real file, so the entry is valid until a test spoils a field.
 * `version` is the caller's claim and may differ from the packed manifest.
 */
const entryFor = async (path: string, version: string): Promise<PluginManifest> => ({
  pluginId: 'Probe',
  version,
  platforms: [process.platform],
  link: `${server.url}/${basename(path)}`,
  fileHash: await sha256File(path),
})

const publish = async (version: string) => entryFor(await packProbe(served, { version }), version)

describe('a package file', () => {
  test('replaces the installed version and its code, and tells its steps', async () => {
    installProbe(userDataFolder(), { version: '1.0.9' })
    const { manager, describeProbe } = await startPluginHost()
    const [updated, report] = [vi.fn(), vi.fn()]
    // Listeners run in the order they were added, so `updated` is called only if the manager
    // catches this error and goes on.
    manager.addEventListener('onPluginUpdate', () => {
      throw new Error('A listener that fails')
    })
    manager.addEventListener('onPluginUpdate', updated)
    // This loads the old code before the update, so the later answer 1.0.10 shows that running
    // code was replaced, not just a folder. Compared as text, 1.0.10 would sort before 1.0.9; the
    // parts have to be compared as numbers.
    expect((await describeProbe()).version).toBe('1.0.9')

    const result = await manager.installFromLocal(await packProbe(served, { version: '1.0.10' }), {
      progressCallback: report,
    })
    const pluginDir = join(pluginFolder, 'Probe@1.0.10')
    expect(result).toMatchObject({
      plugin: { pluginDir, localIcon: join(pluginDir, 'icon.png'), isInstalled: true },
    })
    expect(report.mock.calls.map(([{ progress }]) => progress)).toEqual([
      10, 20, 30, 50, 60, 70, 75, 80, 90, 100,
    ])
    expect(updated.mock.calls).toEqual([['Probe', '1.0.9', '1.0.10']])
    expect((await describeProbe()).version).toBe('1.0.10')
    expect(folders()).toEqual(['Probe@1.0.10'])
  })

  // The id pattern allows only letters, digits, "_" and "-", which rules out "/", "@" and the dot
  // in `config.json`. The outside main module points into the installed version's folder. "ios" is
  // not among the known systems and is filtered out, so the message ends with an empty list.
  test.each([
    ['an id that leads outside', withManifest({ pluginId: '../../x' }), 'Invalid manifest'],
    ['an id with "@"', withManifest({ pluginId: 'a@b' }), 'Invalid manifest'],
    ['an id that names a stored file', withManifest({ pluginId: 'config.json' }), 'Invalid manifest'],
    ['a version that leads outside', withManifest({ version: '2/../..' }), 'Invalid manifest'],
    ['no version', withManifest({ version: undefined }), 'Invalid manifest'],
    ['a manifest that is no JSON', { 'manifest.json': '{' }, 'Invalid manifest'],
    ['no manifest', {}, 'Manifest not found'],
    ['a main module outside', withManifest({ main: '../Probe@1.0.0/index.js' }), 'Main not found'],
    [
      'no supported system',
      withManifest({ platforms: ['ios'] }),
      `Plugin Probe is not supported on ${process.platform}. Supported platforms: `,
    ],
    [
      'the installed version',
      withManifest({ version: '1.0.0' }),
      'Skipping plugin: plugin Probe is already installed',
    ],
  ])('with %s changes nothing', async (_, files, error) => {
    installProbe(userDataFolder())
    const { manager, describeProbe } = await startPluginHost()
    const { instanceId } = await describeProbe()
    const report = vi.fn()
    expect(
      await manager.installFromLocal(await packAnyway(files), { progressCallback: report }),
    ).toMatchObject({
      success: false,
      error,
    })
    // A failure sets the progress back to 0 and is reported under the fixed id `local-import`,
    // even where the manifest has a readable id.
    expect(report).toHaveBeenLastCalledWith({
      progress: 0,
      status: 'error',
      message: error,
      pluginId: 'local-import',
    })
    expect(folders()).toEqual(['Probe@1.0.0'])
    // The same instance still answers, so the failed install has not even reloaded the old plugin.
    expect((await describeProbe()).instanceId).toBe(instanceId)
  })

  test.each(['1.0.0', '0.9'])('is forced over 1.0.0 as %s, with all its modules new', async (version) => {
    installProbe(userDataFolder())
    const { manager, describeProbe } = await startPluginHost()
    await describeProbe()
    // The manifest keeps the real version while `version.js` says "forced", so the answer shows
    // that a module required by the main one was loaded anew. With 1.0.0 the folder name is
    // unchanged too, and a stale cache entry would go unnoticed otherwise.
    const path = await packProbe(newFolder(), { version }, { 'version.js': 'module.exports = "forced"' })
    await manager.installFromLocal(path, { force: true })
    expect((await describeProbe()).version).toBe('forced')
    expect(folders()).toEqual([`Probe@${version}`])
  })

  test('arriving together with others of its id leaves the newest installed', async () => {
    const { manager } = await startPluginHost()
    const paths = await Promise.all(['3', '1', '2'].map((version) => packProbe(served, { version })))
    // The installs run at the same time and 3 comes first in the list, so 1 and 2 must not replace
    // it when they finish later. The results aren't checked, because which installs get skipped
    // depends on the order.
    await Promise.all(paths.map((path) => manager.installFromLocal(path)))
    expect(folders()).toEqual(['Probe@3'])
  })

  test('cannot name the files that the window loads, and inherits from the catalogue', async () => {
    const { manager } = await startPluginHost()
    // The two paths are fields that only the host may set and are dropped. The numeric title
    // counts as not set, and `en: null` is neither kept nor filled from the catalogue.
    const fields = {
      pluginId: 'Qwen3TTS',
      componentPath: '/etc/passwd',
      localIcon: '/etc/passwd',
      title: 7,
      descriptionLangs: { zh: '自己的', en: null },
    }
    await manager.installFromLocal(await packAnyway(withManifest(fields)))
    // The second host knows the plugin only from disk, so the same rules must hold when the stored
    // manifest is read again.
    for (const host of [manager, (await startPluginHost()).manager]) {
      const plugin = (await host.getPluginsConfig()).get('Qwen3TTS')
      expect(plugin).toMatchObject({ needModel: true, title: undefined, descriptionLangs: { zh: '自己的' } })
      expect([plugin?.componentPath, plugin?.localIcon, plugin?.descriptionLangs?.en]).toEqual([
        undefined,
        undefined,
        undefined,
      ])
      expect(plugin?.voices).toHaveLength(9)
    }
  })
})

describe('a server', () => {
  // Entries are made by functions, so packing and hashing happen inside the test. Each row departs
  // from a valid entry in one respect. A missing digest counts as a mismatch, after the download,
  // and the message then shows the SHA-256 that was computed.
  test.each<[string, () => Promise<PluginManifest>, RegExp]>([
    [
      'no digest',
      async () => ({ ...(await publish('2')), fileHash: undefined }),
      /^Downloaded file hash \([0-9a-f]{64}\) does not match$/,
    ],
    ['no address', async () => ({ ...(await publish('2')), link: '' }), /^Download URL not found$/],
    [
      'the address of a server that nobody has named',
      async () => ({ ...(await publish('2')), link: builtinPlugins[0]?.link }),
      /^Download URL not found$/,
    ],
    [
      'a missing file',
      async () => ({ ...(await publish('2')), link: `${server.url}/none` }),
      /^Failed to download plugin: .*404/,
    ],
    [
      'a version that leads outside',
      async () => ({ ...(await publish('2')), version: '../2' }),
      /^Invalid manifest$/,
    ],
    [
      'no manifest',
      async () => entryFor(await packAnyway({}), '2'),
      /^Failed to process downloaded plugin: Manifest not found$/,
    ],
    [
      'another plugin',
      async () => entryFor(await packProbe(served, { pluginId: 'Other' }), '2'),
      /^Failed to process downloaded plugin: Invalid manifest$/,
    ],
  ])('whose entry has %s costs nothing', async (_, makeEntry, error) => {
    installProbe(userDataFolder())
    const { manager, describeProbe } = await startPluginHost()
    expect(await manager.installFromOnline(await makeEntry())).toMatchObject({
      success: false,
      error: expect.stringMatching(error),
    })
    expect(folders()).toEqual(['Probe@1.0.0'])
    expect((await describeProbe()).version).toBe('1.0.0')
  })

  test("decides the version, whatever the package's manifest says", async () => {
    // The packed manifest has the probe's default version, while the entry claims 5.0.
    await (await startPluginHost()).manager.installFromOnline(await entryFor(await packProbe(served), '5.0'))
    // A fresh host has only the disk to go by, so 5.0 must have been stored with the install, and
    // the uninstall must find the folder by it.
    const { manager } = await startPluginHost()
    expect((await manager.getPluginsConfig()).get('Probe')?.version).toBe('5.0')
    await manager.uninstallPlugin('Probe')
    expect(folders()).toEqual([])
  })

  test('is asked a second time: the first download ends and leaves the second alone', async () => {
    const { manager } = await startPluginHost()
    const entry = await publish('7')
    // Two stalled answers are scripted because two downloads start, and neither would end by
    // itself.
    server.script('/Probe@7.zevar', { stallAfter: 100 }, { stallAfter: 100 })
    const startStalled = async () => {
      const progressCallback = vi.fn()
      const result = manager.installFromOnline(entry, { progressCallback })
      await vi.waitFor(() => expect(progressCallback).toHaveBeenCalled())
      // The promise is wrapped in an object because an async function waits for a promise that it
      // returns. Returned bare, the stalled download would block the test here.
      return { result }
    }
    // The array is evaluated in order, so the first download has already reported progress when
    // the second one starts and cancels it.
    const [first, second] = [await startStalled(), await startStalled()]
    expect(await first.result).toEqual({ success: false, error: 'Download cancelled' })
    await expect.poll(folders).toEqual([expect.stringMatching(/^_download_Probe_\d+\.downloading$/)])
    // The first call cancels the download that is still running; the second finds none and returns
    // false.
    expect([manager.cancelDownload('Probe'), manager.cancelDownload('Probe')]).toEqual([true, false])
    expect(await second.result).toEqual({ success: false, error: 'Download cancelled' })
    expect(folders()).toEqual([])
  })

  test.each([
    ['bare', (entries: unknown[]) => entries, ['Good']],
    ['wrapped', (data: unknown[]) => ({ success: true, data }), ['Good']],
    ['unexpected', () => ({ data: 'none' }), []],
  ])('lists only valid entries for this system: %s', async (name, wrap, ids) => {
    const good = { pluginId: 'Good', version: '1', platforms: [process.platform] }
    // Only the first entry may survive: the others have an id with a path, a foreign system, or
    // are no record at all.
    const entries = [
      good,
      { ...good, pluginId: '../bad' },
      { ...good, pluginId: 'Phone', platforms: ['ios'] },
      null,
    ]
    writeFileSync(join(served, `${name}.json`), JSON.stringify(wrap(entries)))
    expect((await getAvailablePlugins(`${server.url}/${name}.json`)).map(({ pluginId }) => pluginId)).toEqual(
      ids,
    )
  })
})

describe('at start', () => {
  test('built-in packages are installed, stay away after an uninstall, and come back from the list', async () => {
    const builtins = newFolder()
    await packProbe(builtins)
    const first = await startPluginHost(builtins)
    await first.describeProbe()
    expect((await first.ask('plugin.uninstallAIPlugin', 'Probe')).pluginsConfig.size).toBe(0)
    // The folder without a version holds the plugin's own data, such as models. A plain uninstall
    // keeps it; passing `true` removes it.
    expect(existsSync(join(pluginFolder, 'Probe'))).toBe(true)
    await expect(first.ask('plugin.uninstallAIPlugin', 'Probe')).rejects.toThrow(
      'Failed to uninstall plugin: Plugin not installed',
    )

    // The package is still among the built-in ones, so only the stored record of the uninstall
    // keeps this start from installing it again.
    const { ask, describeProbe } = await startPluginHost(builtins)
    await expect(describeProbe()).rejects.toThrow('Plugin not installed')
    const list = await ask('plugin.getOnlinePluginList')
    expect(list).toMatchObject({ source: 'local', data: [{ pluginId: 'Probe', title: 'Probe' }] })
    expect((await ask('plugin.getLocalPluginList')).data).toEqual(list.data)
    await ask('plugin.updateAIPlugin', list.data[0] as PluginManifest)
    expect((await describeProbe()).version).toBe('1.0.0')
    // Installing from the list must also take the id out of the record, which is empty again here.
    expect(readFileSync(join(pluginFolder, 'uninstall.json'), 'utf8')).toBe('{}')
  })

  test('a list of removed plugins that a restore has brought back survives the next uninstalls', async () => {
    const installed = ['One', 'Two']
    for (const pluginId of installed) installProbe(userDataFolder(), { pluginId })
    const { ask } = await startPluginHost()
    const list = join(pluginFolder, 'uninstall.json')
    // The file changes while the host is running, so each uninstall must read it again; writing
    // back a remembered copy would lose `Restored`.
    writeFileSync(list, JSON.stringify({ Restored: { pluginId: 'Restored' } }))
    // Both uninstalls update the same file at once, so they must take turns or one of the ids gets
    // lost.
    await Promise.all(installed.map((pluginId) => ask('plugin.uninstallAIPlugin', pluginId)))
    expect(Object.keys(JSON.parse(readFileSync(list, 'utf8'))).sort()).toEqual(['One', 'Restored', 'Two'])
  })

  test('a built-in package replaces only older versions, and bad files cost no other plugin', async () => {
    const builtins = newFolder()
    for (const pluginId of ['Older', 'Newer']) await packProbe(builtins, { pluginId, version: '1.10' })
    for (const name of ['Broken@9.zevar', 'NoVersion.zevar'])
      writeFileSync(join(builtins, name), 'no archive')
    // The packages are 1.10, so 1.9 is replaced and 2 is kept. Read as decimals, 1.10 would be
    // less than 1.9.
    for (const [pluginId, version] of Object.entries({ Older: '1.9', Newer: '2', Broken: '1' }))
      installProbe(userDataFolder(), { pluginId, version })
    writeFileSync(join(pluginFolder, 'uninstall.json'), '{"Older":')

    const { ask } = await startPluginHost(builtins)
    expect(folders()).toEqual(['Broken@1', 'Newer@2', 'Older@1.10'])
    expect(readdirSync(pluginFolder)).toContainEqual(expect.stringMatching(/^uninstall\.json\.damaged/))
    // This lists the packages on offer rather than the installed plugins, so `Broken` is absent
    // although its folder is still there.
    expect((await ask('plugin.getLocalPluginList')).data.map(({ pluginId }) => pluginId)).toEqual([
      'Newer',
      'Older',
    ])
  })

  test('what a killed install has left is cleared up', async () => {
    for (const version of ['1.0.9', '1.0.10']) installProbe(userDataFolder(), { version })
    installProbe(userDataFolder(), { pluginId: 'Phone', platforms: ['ios'] })
    // Here the old version was set aside and no new one took its place, so the start must give the
    // folder its name back.
    renameSync(
      installProbe(userDataFolder(), { pluginId: 'Set_aside' }),
      join(pluginFolder, '_replaced_Set_aside_1.0.0'),
    )
    cpSync(join(pluginFolder, 'Probe@1.0.9'), join(pluginFolder, '_install_1'), { recursive: true })
    // An empty folder has the highest version in its name but no manifest, so it must not win over
    // 1.0.10.
    mkdirSync(join(pluginFolder, 'Probe@1.0.11'))
    writeFileSync(join(pluginFolder, '_download_Probe_1.downloading'), '')

    const { manager } = await startPluginHost()
    expect(folders()).toEqual(['Phone@1.0.0', 'Probe@1.0.10', 'Set_aside@1.0.0'])
    // `Phone` keeps its folder but isn't offered, because it doesn't run on this system.
    expect([...(await manager.getPluginsConfig()).keys()]).toEqual(['Probe', 'Set_aside'])
  })
})

test('components, models and files of an installed plugin', async () => {
  // `config.js` yields a new random number each time it is evaluated, so differing modules prove a
  // real reload. It is also the component that loads when none is named.
  const files = { 'config.js': 'exports.loadedAt = Math.random()', 'config.json': '{"size":3}' }
  const pluginDir = installProbe(userDataFolder(), {}, files)
  const { manager } = await startPluginHost()
  expect(PluginManager.getInstance()).toBe(manager)

  const loaded = await manager.loadPluginComponent('Probe', 'box')
  expect(loaded).toMatchObject({ containerId: 'box', componentPath: join(pluginDir, 'config.js') })
  expect((await manager.reloadPluginComponent('Probe', 'box')).module).not.toEqual(loaded.module)
  await expect(manager.loadPluginComponent('Probe', 'box', 'none')).rejects.toThrow(
    'Failed to load component: Component file not found: none.js',
  )
  await expect(manager.loadPluginComponent('None', 'box')).rejects.toMatchObject({
    code: 'COMPONENT_LOAD_ERROR',
  })

  mkdirSync(join(pluginFolder, 'Probe/models/small'), { recursive: true })
  expect(await manager.hasPluginModels('Probe')).toBe(true)
  await manager.cleanupPluginModels('Probe')
  expect(await manager.hasPluginModels('Probe')).toBe(false)

  expect(await manager.getPluginConfig('Probe')).toEqual({ size: 3 })
  // Despite the similar names, this stores a manifest, whereas `getPluginConfig` returns the
  // contents of `config.json`. The second host proves that the title reached the disk.
  await manager.setPluginConfig('Probe', { ...loaded.manifest, title: 'Renamed' })
  expect((await (await startPluginHost()).manager.getPluginsConfig()).get('Probe')?.title).toBe('Renamed')

  // Ids may contain "_", so the second file belongs to the plugin `a_b`. Matching by the prefix
  // `_download_a_` alone would delete it as well.
  for (const name of ['_download_a_1', '_download_a_b_1']) writeFileSync(join(pluginFolder, name), '')
  await manager.cleanupDownloadFiles('a')
  await manager.uninstallPlugin('Probe', true)
  expect(readdirSync(pluginFolder).sort()).toEqual(['_download_a_b_1', 'uninstall.json'])
})

test('the catalogue has all its voices, and package links by id and version', () => {
  const byId = Object.fromEntries(builtinPlugins.map((entry) => [entry.pluginId, entry]))
  expect(['Qwen3TTS', 'Kokoro', 'MicrosoftAI'].map((id) => byId[id]?.voices?.length)).toEqual([9, 28, 93])
  expect(byId.MicrosoftAI?.voices).toContainEqual({
    value: 'zh-CN-liaoning-XiaobeiNeural',
    label: '晓北',
    labelLangs: { zh: '晓北', en: 'Xiaobei', zh_tw: '曉北', ja: 'Xiaobei' },
    language: 'zh',
    gender: '♀',
  })
  expect(byId.Whisper?.link).toMatch(/\/plugins-v1\/Whisper@1\.0\.5-mac\.zevar$/)
  // With an empty `link`, `packageOf` finds the package on macOS through `macLink`, and `link`
  // offers no fallback for other systems.
  expect(byId.Ytdlp).toMatchObject({ link: '', macLink: expect.stringMatching(/Ytdlp@1\.0\.3\.zevar$/) })
})
