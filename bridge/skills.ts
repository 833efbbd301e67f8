import type { PluginManifest } from './plugins'

/** Describes for which questions a skill is suitable, and which subagents should load it. */
export interface SkillRouting {
  intents?: string[]
  preferredSubagents?: string[]
  /** Extensions without the dot. */
  fileTypes?: string[]
  priority?: number
}

export interface AgentSkill {
  id: string
  name: string
  description: string
  /** The instructions, without front matter. */
  content: string
  previewImagePath?: string
  /** The real path of the skill's folder. */
  path: string
  source: 'app' | 'user' | 'codex'
  routing?: SkillRouting
}

export interface SkillRoots {
  builtInRoot: string
  /** Workspaces have no skills of their own. */
  workspaceRoot: null
  /** The configured folder, or else the default one. */
  userRoot: string
  defaultUserRoot: string
  codexRoot: string
  useCodexLibrary: boolean
}

export interface InstallSkillRequest {
  /** "import" copies `sourcePath`, and "create" makes a skill from `name`, `description` and `content`. */
  mode?: 'import' | 'create'
  sourcePath?: string
  folderName?: string
  name?: string
  description?: string
  content?: string
  overwrite?: boolean
  target?: 'user'
}

export interface InstalledSkill {
  target: 'user'
  targetPath: string
}

export type SkillPluginInfo = Pick<
  PluginManifest,
  'pluginId' | 'title' | 'category' | 'features' | 'needModel' | 'models' | 'descriptionLangs'
> & { name?: string }

export interface GenerateSkillRequest {
  plugin: SkillPluginInfo
  /** True by default. */
  overwrite?: boolean
  target?: 'user'
}

export type PluginSkillResult = InstalledSkill &
  (
    | { installMode: 'bundled'; installedSkills: { folderName: string; targetPath: string }[] }
    | {
        installMode: 'generated'
        skill: { name: string; description: string; folderName: string }
        capabilitySource?: string
      }
  )
