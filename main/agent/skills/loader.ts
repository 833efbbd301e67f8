// Lists the skills of all roots. Nothing is cached: skills are edited outside the application.
import { lstat, readdir, readFile, realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { compact, uniq, uniqBy } from 'es-toolkit'
import type { AgentSkill } from '../../../bridge/skills'
import { appLogger, isStrictlyInside } from '../../host'
import { readSkillMarker } from './marker'
import { builtInSkillsRoot, codexSkillsRoot, isCodexLibraryEnabled, userSkillsRoot } from './roots'
import { completeRouting, MAX_SKILL_FILE_BYTES, parseSkillFile, SKILL_FILE_NAME } from './skill-file'

type SkillSource = AgentSkill['source']

const IMAGE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp']
/**
 * The order is the order of preference, as it is for the extensions above.
 */
const skillPreviewImageNames = ['cover', 'preview', 'icon']

export async function listSkills(): Promise<AgentSkill[]> {
  // The order of the scans matters: for a folder found twice, `uniqBy` keeps the first entry, so
  // `app` goes before `user` and `user` before `codex`.
  const scans = [scanRoot(builtInSkillsRoot(), 'app'), scanRoot(userSkillsRoot(), 'user')]
  if (isCodexLibraryEnabled()) scans.push(scanRoot(codexSkillsRoot(), 'codex'))
  // Two roots may be the same folder.
  return uniqBy((await Promise.all(scans)).flat(), (skill) => skill.path)
}

/** The agent uses plugins through its tools, so it gets no skills that were made from a plugin. */
export async function shouldExposeSkillToAgent({ source, name, path }: AgentSkill): Promise<boolean> {
  // Built-in skills are judged by name, since their marker is not consulted.
  if (source === 'app') return !/^plugin[-_]/i.test(name)
  if (source !== 'user') return true
  // A marker that cannot be read gives no mode, and the skill is then exposed.
  const mode = (await readSkillMarker(path))?.mode
  return mode !== 'install-from-plugin' && mode !== 'generate-from-plugin'
}

export async function filterRuntimeSkills(skills: AgentSkill[]): Promise<AgentSkill[]> {
  // `filter` cannot wait for a promise, so the answers are collected first and matched by index.
  const isExposed = await Promise.all(skills.map(shouldExposeSkillToAgent))
  return skills.filter((_, index) => isExposed[index])
}

/**
 * A failure costs only this root: the others are still listed.
 */
async function scanRoot(rootPath: string, source: SkillSource): Promise<AgentSkill[]> {
  try {
    // The root is resolved too, because the paths compared with it below are resolved.
    const root = await realpath(rootPath)
    const names = (await readdir(root)).filter((name) => source !== 'codex' || !name.startsWith('.'))
    // A link that leads nowhere becomes undefined and is dropped.
    const paths = await Promise.all(names.map((name) => realpath(join(root, name)).catch(() => undefined)))
    // Two links to one folder count once, and a link that leads out of the root is ignored.
    const folders = uniq(compact(paths)).filter((path) => isStrictlyInside(root, path))
    return compact(await Promise.all(folders.map((folder) => readSkill(folder, source))))
  } catch (error) {
    // A root that does not exist is normal and just gives no skills; other errors are logged.
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    if (!isMissing) appLogger.warn('[agent][skills] scan root failed', { rootPath, error })
    return []
  }
}

async function readSkill(path: string, source: SkillSource): Promise<AgentSkill | undefined> {
  const marker = source === 'user' ? await readSkillMarker(path) : undefined
  // In the user's root, a folder without a valid marker is not a skill, even if it has a SKILL.md.
  if (source === 'user' && !marker) return undefined
  const text = await readSkillFile(path)
  if (text === undefined) return undefined
  const skill = parseSkillFile(text, basename(path))
  // Only skills from elsewhere go through `completeRouting`; the others keep exactly what their
  // file yields.
  const isForeign = source === 'codex' || marker?.mode === 'import'
  return {
    ...skill,
    id: [source, skill.name, path].join(':'),
    path,
    source,
    previewImagePath: await findSkillPreviewImage(path),
    routing: isForeign ? completeRouting(skill) : skill.routing,
  }
}

/** Returns undefined for a file that is missing, unreadable, too large or a link. */
export async function readSkillFile(folder: string): Promise<string | undefined> {
  const path = join(folder, SKILL_FILE_NAME)
  // `lstat` looks at a link itself instead of following it, so a linked file fails the `isFile`
  // test.
  const stats = await lstat(path).catch(() => undefined)
  // The size is checked before reading, so that a huge file is never loaded. A file of exactly the
  // limit is accepted.
  if (!stats?.isFile() || stats.size > MAX_SKILL_FILE_BYTES) return undefined
  return readFile(path, 'utf8').catch(() => undefined)
}

/**
 * The order of the candidates decides, not that of the directory. For a folder `trip`,
 * `assets/trip.png` goes before `assets/cover.png`, and that before `cover.png` in the folder
 * itself. Files named after the skill count only in `assets`.
 */
async function findSkillPreviewImage(folder: string): Promise<string | undefined> {
  const assets = join(folder, 'assets')
  const name = basename(folder)
  // Two directory listings replace a separate check for each candidate.
  const files = new Set((await Promise.all([assets, folder].map(listRegularFiles))).flat())
  const images = (stem: string, extensions = IMAGE_EXTENSIONS) =>
    extensions.map((extension) => `${stem}.${extension}`)
  const ownNames = [...images(name), `${name}.svg`, ...images(`${name}-small`, ['svg', 'png'])]
  const commonNames = skillPreviewImageNames.flatMap((stem) => images(stem))
  return [
    ...[...ownNames, ...commonNames].map((file) => join(assets, file)),
    ...commonNames.map((file) => join(folder, file)),
  ].find((path) => files.has(path))
}

/**
 * A missing folder gives an empty list, as `assets` is optional. Links are left out.
 */
async function listRegularFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries.filter((entry) => entry.isFile()).map((entry) => join(folder, entry.name))
}
