// Adds skills to the user's root and deletes them there.
import { chmod, copyFile, mkdtemp, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { CodedError } from '../../../base/errors/coded-error'
import { textOf } from '../../../base/values'
import type { InstallSkillRequest } from '../../../bridge/skills'
import { ensureFolder, entryOf, isStrictlyInside, pathExists, removeInside } from '../../host'
import { listSkills } from './loader'
import { type SkillOrigin, writeSkillMarker } from './marker'
import { userSkillsRoot } from './roots'
import {
  buildSkillTemplate,
  MAX_SKILL_FILE_BYTES,
  normalizeSkillMarkdown,
  SKILL_FILE_NAME,
} from './skill-file'
import { listSkillEntries, sanitizeFolderName, skillFolderQueue } from './skill-folder'

export interface NewSkill {
  folderName: string
  origin: SkillOrigin
  /** Replaces the files of the same name in an existing folder and keeps its others. */
  overwrite: boolean
  /** A folder to copy. */
  sourcePath?: string
  /** Returns the new text of SKILL.md. `copied` is the text in the copied folder, if there is one. */
  skillText?(copied: string): string
}

/** Returns the skill's new folder. */
export async function installSkill(request: InstallSkillRequest): Promise<string> {
  await ensureFolder(userSkillsRoot())
  const skill = request.mode === 'import' ? await importedSkill(request) : createdSkill(request)
  return addUserSkill({ ...skill, overwrite: request.overwrite === true })
}

/**
 * Writes the skill to a temporary folder and then renames it, so that a failure leaves nothing behind. Returns the
 * skill's folder.
 */
export const addUserSkill = (skill: NewSkill): Promise<string> =>
  skillFolderQueue.run(async () => {
    const root = userSkillsRoot()
    await ensureFolder(root)
    const target = entryOf(root, skill.folderName)
    const exists = await pathExists(target)
    if (exists && !skill.overwrite) throw new CodedError('skillExists', { name: skill.folderName })

    const workFolder = await mkdtemp(join(root, '.install-'))
    try {
      // The draft lies one level deeper, where the loader doesn't take it for a skill.
      const draft = join(workFolder, 'new')
      await ensureFolder(draft)
      if (exists) await copySkillFolder(target, draft)
      await fillDraft(draft, skill)
      await (exists ? swapFolder(draft, target, join(workFolder, 'old')) : rename(draft, target))
      return target
    } finally {
      await rm(workFolder, { recursive: true, force: true })
    }
  })

export const deleteSkill = (skillPath: string): Promise<void> =>
  skillFolderQueue.run(async () => {
    if (!skillPath) throw new Error('skillPath is required')
    const path = await realpath(skillPath).catch(() => resolve(skillPath))
    const skill = (await listSkills()).find((listed) => listed.path === path)
    if (!skill) throw new CodedError('skillMissing', {})
    if (skill.source !== 'user') throw new Error('Built-in skills cannot be deleted')
    await removeInside(dirname(path), basename(path))
  })

async function importedSkill(request: InstallSkillRequest): Promise<Omit<NewSkill, 'overwrite'>> {
  const sourcePath = textOf(request.sourcePath)
  if (!sourcePath) throw new Error('sourcePath is required for import mode')
  if (!(await pathExists(join(sourcePath, SKILL_FILE_NAME)))) throw new CodedError('skillFileMissing', {})
  const folderName = sanitizeFolderName(
    textOf(request.folderName) || sourcePath.split(/[/\\]/).at(-1) || 'skill',
  )
  if (!folderName) throw new CodedError('skillFolderInvalid', {})
  const [source, root] = await Promise.all([realpath(sourcePath), realpath(userSkillsRoot())])
  if (source === root || isStrictlyInside(source, root))
    throw new CodedError(
      'skillFolderInvalid',
      {},
      { message: 'Selected folder contains the user skill folder' },
    )
  return {
    folderName,
    sourcePath,
    origin: { mode: 'import' },
    skillText: (copied) => normalizeSkillMarkdown(copied, folderName),
  }
}

function createdSkill(request: InstallSkillRequest): Omit<NewSkill, 'overwrite'> {
  const name = textOf(request.name)
  const description = textOf(request.description)
  if (!name) throw new Error('Skill name is required')
  if (!description) throw new Error('Skill description is required')
  return {
    folderName: sanitizeFolderName(textOf(request.folderName) || name) || 'skill',
    origin: { mode: 'create' },
    skillText: () => buildSkillTemplate({ name, description, content: textOf(request.content) }),
  }
}

async function fillDraft(draft: string, { sourcePath, skillText, origin }: NewSkill) {
  const skillFile = join(draft, SKILL_FILE_NAME)
  if (sourcePath) {
    const copiedFiles = await copySkillFolder(sourcePath, draft)
    // The copy leaves out a SKILL.md that is a link out of the folder.
    if (!copiedFiles.includes(SKILL_FILE_NAME)) throw new CodedError('skillFileMissing', {})
  }
  if (skillText) await writeFile(skillFile, skillText(sourcePath ? await readFile(skillFile, 'utf8') : ''))
  // The loader doesn't list a skill whose file is too large, and an unlisted skill can't be deleted.
  if ((await stat(skillFile)).size > MAX_SKILL_FILE_BYTES) throw new CodedError('skillFileTooLarge', {})
  await writeSkillMarker(draft, origin)
}

/** Returns the names of the copied files. */
async function copySkillFolder(source: string, target: string): Promise<string[]> {
  const files: string[] = []
  for (const { name, realPath, stats } of await listSkillEntries(source)) {
    const path = join(target, name)
    if (stats.isDirectory()) {
      await ensureFolder(path)
      continue
    }
    await copyFile(realPath, path)
    // The copy of a read-only file must be writable, because it may be replaced later.
    await chmod(path, stats.mode | 0o200)
    files.push(name)
  }
  return files
}

async function swapFolder(replacement: string, target: string, aside: string) {
  await rename(target, aside)
  try {
    await rename(replacement, target)
  } catch (error) {
    await rename(aside, target)
    throw error
  }
}
