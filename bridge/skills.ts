/** Which questions a skill suits, and which subagents should load it. */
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
