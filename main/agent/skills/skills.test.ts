/*
 * Runs the skill code on real folders, through its request handlers, the loader and
 * `materializeSkills`. Before each test a new user root is stored in the settings and HOME is
 * pointed at an empty folder, so skills of earlier tests don't show up. Most tests install through
 * `requests`, unwrap the reply with `dataOf` and then look at the disk or at `listSkills`. The
 * lookup of installed plugins is answered from a map that the tests fill.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { InstalledPlugin } from '../../../base/plugin/manifest'
import type { IpcResult } from '../../../bridge/records'
import type { InstallSkillRequest } from '../../../bridge/skills'
import { resolveUserDataPath, storeSetting } from '../../host'
import { FakePlatform } from '../../host/testing/fake-platform'
import { ownUserData } from '../../host/testing/own-user-data'
import { agentSkillsFolder } from '../home'
import { skillText, writeFiles } from '../testing/skill-folders'
import { documentTools, pluginTools } from '../tools'
import { materializeSkills, skillRequests } from '.'
import { listSkills } from './loader'
import { builtInSkillsRoot, codexSkillsRoot } from './roots'

/**
 * `vi.mock` is moved above the imports, so the map that its factory refers to is hoisted with it.
 */
const plugins = vi.hoisted(() => new Map<string, InstalledPlugin>())
vi.mock('../tools/plugins/installed', async (original) => ({
  ...(await original<object>()),
  // An id that was never added gives undefined. The tests for `Ytdlp` rely on that.
  findInstalledPlugin: async (pluginId: string) => plugins.get(pluginId),
}))

ownUserData()
const requests = skillRequests({ platform: new FakePlatform() })
const MARKER = '.sivu-skill.json'
let root: string

/**
 * Links in the path are resolved, because deleting compares the real path with the listed ones.
 */
const newFolder = (files = {}) => writeFiles(realpathSync(mkdtempSync(resolveUserDataPath('folder-'))), files)
const read = (...path: string[]) => readFileSync(join(...path), 'utf8')
const useRoot = (userRoot: string, useCodexLibrary = false) =>
  storeSetting('agentSkill', { userRoot, useCodexLibrary })
/**
 * Built-in skills are listed whatever the user's root is, so they are left out here.
 */
const ownSkills = async () => (await listSkills()).filter(({ source }) => source !== 'app')
const copiesOf = (slug: string) =>
  readdirSync(agentSkillsFolder()).filter((name) => name.startsWith(`${slug}-`))

/**
 * A failed reply carries its error as data. Throwing it lets the tests use `rejects.toThrow` with
 * the message.
 */
async function dataOf<T>(request: Promise<IpcResult<T>>): Promise<T> {
  const reply = await request
  if (!reply.success) throw new Error(reply.error.message)
  return reply.data
}
const install = async (request: InstallSkillRequest) =>
  (await dataOf(requests['agent.installSkill'](request))).targetPath
const importFolder = (sourcePath: string, more = {}) => install({ mode: 'import', sourcePath, ...more })
const remove = (skillPath: string) => dataOf(requests['agent.deleteSkill']({ skillPath }))

// The `plugins` map isn't emptied between tests, so each test needs plugin ids of its own.
beforeEach(async () => {
  root = newFolder()
  vi.stubEnv('HOME', newFolder())
  await useRoot(root)
})

test('the built-in skills declare their routing and name only tools that exist', async () => {
  await useRoot(builtInSkillsRoot())
  const skills = await listSkills()
  // The user's root is the built-in folder here, so this also shows that no skill is listed a
  // second time as the user's.
  expect(skills.map(({ source }) => source)).toEqual(Array(6).fill('app'))
  const toolNames = [...documentTools, ...pluginTools].map(({ name }) => name)
  for (const { content, routing } of skills) {
    expect(routing?.preferredSubagents).toHaveLength(1)
    // Tool names are picked out of the instructions by their prefix, so renaming a tool without
    // changing the skill's text fails here.
    for (const [name] of content.matchAll(/\b(doc|media|plugin)\.[a-z_]+/g)) expect(toolNames).toContain(name)
  }
})

test('only marked folders inside the root with a small enough file are listed', async () => {
  const skill = (name: string, bytes: number, source = 'user') => ({
    [`${name}/SKILL.md`]: skillText(name).padEnd(bytes),
    [`${name}/${MARKER}`]: JSON.stringify({ source }),
  })
  // 262,144 bytes is exactly the limit and 262,145 is one too many. `foreign` has a marker, but
  // with the source `app`, which doesn't count in the user's root.
  writeFiles(root, {
    ...skill('fits', 262_144),
    ...skill('too-large', 262_145),
    ...skill('foreign', 0, 'app'),
    'unmarked/SKILL.md': skillText('unmarked'),
    'fits/cover.png': '',
    'fits/assets/icon.webp': '',
  })
  // The folder behind the link is a valid, marked skill, so only its place outside the root can
  // keep it off the list.
  symlinkSync(join(newFolder(skill('outside', 0)), 'outside'), join(root, 'link'))
  // `toMatchObject` also compares the length of an array, so the other folders must be missing.
  // The icon in `assets` wins over `cover.png`.
  expect(await ownSkills()).toMatchObject([
    { name: 'fits', previewImagePath: join(root, 'fits/assets/icon.webp') },
  ])
})

test('the Codex library is listed on request, with inferred routing, and cannot be deleted', async () => {
  writeFiles(codexSkillsRoot(), {
    'digest/SKILL.md': skillText('digest'),
    '.own/SKILL.md': skillText('hidden'),
  })
  expect(await ownSkills()).toEqual([])
  await useRoot(root, true)
  expect(await ownSkills()).toMatchObject([{ source: 'codex', routing: { intents: ['summary'] } }])
  await expect(remove(join(codexSkillsRoot(), 'digest'))).rejects.toThrow('Built-in skills cannot be deleted')
  // The root exists on disk but is no listed skill, and only listed skills can be deleted.
  await expect(remove(root)).rejects.toThrow('Skill not found')
})

test('an import copies the folder without what links bring in from outside, and can be deleted', async () => {
  const outside = newFolder({ secret: 'key' })
  const source = writeFiles(join(newFolder(), '读书 笔记'), {
    'SKILL.md': skillText('digest'),
    'notes/a.md': 'A',
  })
  // The first two links lead out of the folder and are dropped. `alias.md` stays inside and
  // arrives as a file of its own. `loop` points back to `notes`, and following it would never end.
  symlinkSync(join(outside, 'secret'), join(source, 'secret'))
  symlinkSync(outside, join(source, 'outside'))
  symlinkSync('notes/a.md', join(source, 'alias.md'))
  symlinkSync('.', join(source, 'notes/loop'))

  const target = await importFolder(source)
  expect(target).toBe(join(root, '读书-笔记'))
  expect(readdirSync(target, { recursive: true }).sort()).toEqual([
    MARKER,
    'SKILL.md',
    'alias.md',
    'notes',
    'notes/a.md',
  ])
  // The routing line is added to the installed copy, while the source keeps its text.
  expect(read(target, 'SKILL.md')).toContain('priority: 82')
  expect(read(source, 'SKILL.md')).toBe(skillText('digest'))

  await expect(importFolder(source)).rejects.toThrow('Skill folder already exists: 读书-笔记')
  await importFolder(newFolder({ 'SKILL.md': skillText('second') }), {
    folderName: '读书-笔记',
    overwrite: true,
  })
  // Overwriting replaces files of the same name and keeps the others, so `alias.md` survives from
  // the first import. Nothing is inferred for `second`, hence its text is unchanged.
  expect([read(target, 'SKILL.md'), read(target, 'alias.md')]).toEqual([skillText('second'), 'A'])

  await remove(target)
  // An empty root also shows that the temporary `.install-` folders are gone.
  expect(readdirSync(root)).toEqual([])
})

test('a refused import leaves nothing behind', async () => {
  const valid = newFolder({ 'SKILL.md': skillText('digest') })
  const linked = newFolder()
  // The file can be found through the link, but copying leaves it out because it lies outside the
  // folder, so the refusal comes after the copy.
  symlinkSync(join(valid, 'SKILL.md'), join(linked, 'SKILL.md'))
  await expect(importFolder(newFolder())).rejects.toThrow('Selected folder does not contain SKILL.md')
  await expect(importFolder(linked)).rejects.toThrow('Selected folder does not contain SKILL.md')
  await expect(importFolder(valid, { folderName: '..' })).rejects.toThrow('Invalid source folder name')
  await expect(importFolder(newFolder({ 'SKILL.md': 'x'.repeat(262_145) }))).rejects.toThrow('larger than')
  // The linked and the oversized file are refused only once the temporary folder exists, so this
  // checks its removal too.
  expect(readdirSync(root)).toEqual([])
  // The root now lies inside the source, so a copy would take in the temporary folder that it is
  // filling.
  await useRoot(join(valid, 'root'))
  await expect(importFolder(valid)).rejects.toThrow('contains the user skill folder')
})

test('a created skill keeps its name and gets a clean folder name', async () => {
  // `My Notes!` first becomes `My-Notes-`, then loses the hyphen at its end.
  expect(await install({ name: 'My Notes!', description: 'D' })).toBe(join(root, 'My-Notes'))
  expect(await ownSkills()).toMatchObject([
    { name: 'My Notes!', content: expect.stringContaining('## Usage') },
  ])
  await expect(install({ name: 'n' })).rejects.toThrow('Skill description is required')
})

test('copies for the agent follow their skill, and unchanged files stay untouched', async () => {
  const skill = await install({ name: 'My Notes', description: 'D' })
  // Same name but another path, so the digest gives this skill a copy of its own.
  const twin = await install({ name: 'My Notes', description: 'D', folderName: 'twin' })
  writeFiles(skill, { 'same.md': 'same', 'edited.md': 'old', 'gone/a.md': '', kind: '' })
  // Both names look like copies. No skill has the slug `by-hand`, so that folder must stay;
  // `my-notes` is in use and the digest is no current one, so the other must go, despite its
  // capitals.
  writeFiles(agentSkillsFolder(), { 'by-hand-0a1b2c3d/a': '', 'my-notes-0A1B2C3D/a': '' })
  // The overlapping calls must run one after the other through the queue.
  await Promise.all([materializeSkills(), materializeSkills()])
  expect(copiesOf('my-notes')).toHaveLength(2)
  const copy = copiesOf('my-notes')
    .map((name) => join(agentSkillsFolder(), name))
    .find((path) => existsSync(join(path, 'same.md'))) as string
  // An unchanged inode shows that an entry was left in place and not replaced by a new file. The
  // empty name stands for the copy's folder itself.
  const inodes = () => ['', 'SKILL.md', 'same.md'].map((name) => statSync(join(copy, name)).ino)
  const before = inodes()

  for (const name of ['gone', 'kind']) rmSync(join(skill, name), { recursive: true })
  // `newer` differs from `old` in size, so the change is noticed even if both were written within
  // the same millisecond. `kind` turns from a file into a folder, which forces the old entry out
  // first.
  writeFiles(skill, { 'edited.md': 'newer', 'kind/a.md': '' })
  await remove(twin)
  await materializeSkills()
  expect(inodes()).toEqual(before)
  expect(read(copy, 'edited.md')).toBe('newer')
  expect(['gone', 'kind/a.md'].map((name) => existsSync(join(copy, name)))).toEqual([false, true])
  // The twin's copy is gone although its slug is still in use by the other skill.
  expect([copiesOf('my-notes').length, copiesOf('by-hand').length]).toEqual([1, 1])
})

function addPlugin(pluginId: string, files: Record<string, string>) {
  plugins.set(pluginId, { pluginId, version: '1', isInstalled: true, pluginDir: newFolder(files) })
}
const generate = (pluginId: string, overwrite?: boolean) =>
  dataOf(requests['agent.generateSkillFromPlugin']({ plugin: { pluginId, title: 'Title' }, overwrite }))

test('the skills that a plugin ships are copied, and the agent does not get them', async () => {
  // `skills/c` has no SKILL.md, so it isn't among the installed skills below.
  addPlugin('Ships', {
    'skills/a/SKILL.md': skillText('a'),
    'skills/b/SKILL.md': skillText('b'),
    'skills/c/x': '',
  })
  expect(await generate('Ships')).toMatchObject({
    installMode: 'bundled',
    installedSkills: [{ folderName: 'a' }, { folderName: 'b' }],
  })
  expect(JSON.parse(read(root, 'b', MARKER))).toEqual({
    source: 'user',
    mode: 'install-from-plugin',
    pluginId: 'Ships',
  })
  // The installed skills are left out although their markers name the source `user`.
  expect((await materializeSkills()).filter(({ source }) => source === 'user')).toEqual([])
})

test('a skill is written from the operations of a plugin', async () => {
  // Seven operations are one more than the description names: it stops at `f`, while the content
  // goes on to `g`.
  const operations = [...'abcdefg'].map((id) => ({ id, funcName: 'transcribe', needAgent: false }))
  // The blank step is dropped, and a workflow without a name is numbered, which gives `workflow-1:
  // a -> b`.
  const workflows = [{ steps: ['a', ' ', 'b'] }]
  addPlugin('Declares', { 'capability.json': JSON.stringify({ operations, workflows }) })
  await generate('Declares')
  const [skill] = await ownSkills()
  expect(skill).toMatchObject({
    name: 'plugin-declares',
    description: 'Title 插件技能（capability），支持a / b / c / d / e / f',
    routing: { priority: 88 },
  })
  expect(skill?.content).toContain('7. `g` -> `transcribe`, needAgent=false. Call: `plugin.operation_exec {')
  expect(skill?.content).toContain('1. workflow-1: a -> b\n\n## Transcript Persistence')
})

test('a plugin without operations gets a skill by its kind, replaced unless that is refused', async () => {
  await generate('Ytdlp')
  // The second call succeeds without `overwrite`: for plugins a missing value replaces the skill,
  // and only an explicit false refuses.
  expect(await generate('Ytdlp')).toMatchObject({ skill: { description: 'Title 插件技能，支持视频下载' } })
  // The lookbehind picks the text of the second-level headings, so this fixes both the sections
  // and their order.
  expect(read(root, 'plugin-ytdlp/SKILL.md').match(/(?<=^## ).*/gm)).toEqual([
    'Plugin Binding',
    'Ytdlp Workflow',
    'Output Rules',
  ])
  await expect(generate('Ytdlp', false)).rejects.toThrow('Skill folder already exists: plugin-ytdlp')
})
