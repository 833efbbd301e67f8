// The user's root may be any folder, so only folders with this marker count as skills there and can be deleted.
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'

const MARKER_FILE_NAME = '.sivu-skill.json'

const storedMarker = z.object({ source: z.literal('user'), mode: z.string().trim().catch('') })

export type SkillOrigin =
  { mode: 'import' | 'create' | 'generate-from-plugin' } | { mode: 'install-from-plugin'; pluginId: string }

/** Returns undefined when the marker is missing, damaged or not that of a user's skill. */
export const readSkillMarker = (folder: string) =>
  readFile(join(folder, MARKER_FILE_NAME), 'utf8')
    .then((text) => storedMarker.parse(JSON.parse(text)))
    .catch(() => undefined)

export const writeSkillMarker = (folder: string, origin: SkillOrigin) =>
  writeFile(join(folder, MARKER_FILE_NAME), JSON.stringify({ source: 'user', ...origin }, null, 2))
