// Keeps copies of the exposed skills where the agent's process looks for them. Turns of other chats may be reading
// there, so a copy is never removed to be made anew: only the files that changed are replaced, each in one step.
import { createHash } from 'node:crypto'
import { copyFile, readdir, readFile, realpath, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { cutText } from '../../../base/cut-text'
import type { AgentSkill } from '../../../bridge/skills'
import {
  appLogger,
  ensureFolder,
  isStrictlyInside,
  placeFile,
  removeInside,
  replaceFile,
  writeJson,
} from '../../host'
import { agentSkillsFolder } from '../home'
import { formatFrontmatter, readFrontmatter } from './frontmatter'
import { filterRuntimeSkills, listSkills, readSkillFile } from './loader'
import { SKILL_FILE_NAME } from './skill-file'
import { listSkillEntries, type SkillEntry, sanitizeFolderName, skillFolderQueue } from './skill-folder'

const MANIFEST_FILE_NAME = '.sivu-managed-skills.json'
// Together with the digest, such a name fits the 255 bytes of a file name in any script.
const MAX_SLUG_CHARS = 80
const TIME_TOLERANCE_MS = 1 // `utimes` drops fractions of a millisecond.
const MANUAL_ONLY_KEY = 'disable-model-invocation'

const manifestSchema = z.object({ folders: z.array(z.string()) })

/**
 * Brings `agentSkillsFolder()` up to date and returns the skills that the agent may use, in listing order.
 * The runner calls it before every turn, and a failure fails that turn.
 */
export const materializeSkills = (): Promise<AgentSkill[]> =>
  skillFolderQueue.run(async () => {
    const skills = await filterRuntimeSkills(await listSkills())
    if (skills.length > 0) await updateCopies(skills)
    return skills
  })

async function updateCopies(skills: AgentSkill[]) {
  await ensureFolder(agentSkillsFolder())
  const target = await realpath(agentSkillsFolder())
  const manifestPath = join(target, MANIFEST_FILE_NAME)
  const copied = skills
    .filter(({ path }) => !isStrictlyInside(target, path))
    .sort((a, b) => a.name.localeCompare(b.name))
  const folders = copied.map(copyNameOf)
  const previous = await readManifest(manifestPath)

  await removeStaleCopies(target, skills, previous).catch((error) =>
    appLogger.warn('[agent][skills] cleanup stale materialized skills failed', { error }),
  )
  // All copies must have ended before the next job in the queue starts, even when one of them has failed.
  const results = await Promise.allSettled(
    copied.map((skill) => mirror(skill, join(target, copyNameOf(skill)))),
  )
  if (folders.join('/') !== previous.join('/')) {
    await writeJson(manifestPath, { updatedAt: new Date().toISOString(), folders }, 2).catch((error) =>
      appLogger.warn('[agent][skills] writing the manifest failed', { error }),
    )
  }
  for (const result of results) if (result.status === 'rejected') throw result.reason
}

const toSkillSlug = (name: string) =>
  cutText(sanitizeFolderName(name).toLowerCase(), MAX_SLUG_CHARS) || 'skill'

/** The digest keeps skills of the same name apart. */
const copyNameOf = ({ name, path }: AgentSkill) =>
  `${toSkillSlug(name)}-${createHash('sha1').update(path).digest('hex').slice(0, 8)}`

/** A missing or damaged manifest counts as an empty list. */
const readManifest = (path: string): Promise<string[]> =>
  readFile(path, 'utf8')
    .then((text) => manifestSchema.parse(JSON.parse(text)).folders)
    .catch(() => [])

async function removeStaleCopies(target: string, skills: AgentSkill[], previous: string[]) {
  const slugs = new Set(skills.map(({ name }) => toSkillSlug(name)))
  const inUse = new Set(skills.flatMap((skill) => [skill.path, join(target, copyNameOf(skill))]))
  for (const name of await readdir(target)) {
    const slug = /^(.+)-[0-9a-f]{8}$/.exec(name.toLowerCase())?.[1] ?? ''
    const isCopy = previous.includes(name) || slugs.has(slug)
    if (isCopy && !inUse.has(join(target, name))) await removeInside(target, name)
  }
}

async function mirror(skill: AgentSkill, copy: string) {
  await ensureFolder(copy)
  const [wanted, present] = await Promise.all([entriesByName(skill.path), entriesByName(copy)])
  for (const [name, { stats }] of present) {
    if (wanted.get(name)?.stats.isFile() === stats.isFile()) continue
    present.delete(name)
    // Entries inside a removed folder are gone already.
    await removeInside(copy, name)
  }
  for (const [name, entry] of wanted) {
    if (name === SKILL_FILE_NAME) await writeInstructions(skill, copy)
    else if (!isUpToDate(present.get(name), entry)) await copyEntry(entry, join(copy, name))
  }
}

const entriesByName = async (folder: string) =>
  new Map((await listSkillEntries(folder)).map((entry) => [entry.name, entry]))

function isUpToDate(copy: SkillEntry | undefined, { stats }: SkillEntry): boolean {
  if (!copy) return false
  if (stats.isDirectory()) return true
  return copy.stats.size === stats.size && Math.abs(copy.stats.mtimeMs - stats.mtimeMs) <= TIME_TOLERANCE_MS
}

async function copyEntry({ realPath, stats }: SkillEntry, target: string) {
  if (stats.isDirectory()) return ensureFolder(target)
  await placeFile(target, async (beside) => {
    await copyFile(realPath, beside)
    await utimes(beside, stats.atime, stats.mtime)
  })
}

/**
 * The copy gets front matter of our own. The agent finds a skill only by the name that stands there, and other keys
 * would let a skill choose the model or grant itself tools.
 */
async function writeInstructions({ name, description, content, path }: AgentSkill, copy: string) {
  const lines = [`name: ${JSON.stringify(name)}`, `description: ${JSON.stringify(description)}`]
  const declared = readFrontmatter((await readSkillFile(path)) ?? '')
  if (declared.get(MANUAL_ONLY_KEY)?.text.toLowerCase() === 'true') lines.push(`${MANUAL_ONLY_KEY}: true`)
  const text = `${formatFrontmatter(lines)}\n\n${content}\n`
  const target = join(copy, SKILL_FILE_NAME)
  if (text !== (await readFile(target, 'utf8').catch(() => undefined))) await replaceFile(target, text)
}
