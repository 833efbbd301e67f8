import { collapseSpace } from '../../../base/cut-text'
import type { AgentSkill } from '../../../bridge/skills'
import { agentSystemPrompt } from './rules'

const TEMPLATE_INTRODUCTION =
  'The user explicitly selected the following prompt template. Without violating the execution, tool, permission, and document-scope rules above, prefer its role, framing, output shape, and tone:'

export const withPromptTemplate = (template = ''): string =>
  template.trim()
    ? [agentSystemPrompt, TEMPLATE_INTRODUCTION, template.trim()].join('\n\n')
    : agentSystemPrompt

/**
 * Lists the skills in the system prompt: the SDK would list them in an attachment, and attachments are switched off.
 */
export function withSkillList(systemPrompt: string | undefined, skills: AgentSkill[]): string | undefined {
  if (skills.length === 0) return systemPrompt
  const lines = skills.map(({ name, description }) => `- ${name}: ${collapseSpace(description)}`)
  const list = ['The following skills are available for use with the Skill tool:', ...lines].join('\n')
  return systemPrompt ? `${systemPrompt}\n\n${list}` : list
}

/** An agent with a shell works on files directly, and doesn't start in the workspace. */
export const withWorkspacePath = (systemPrompt = '', workspacePath: string): string =>
  `${systemPrompt}\n\nThe user's workspace is the folder "${workspacePath}". Your working folder is another one and stays empty, so use absolute paths, and save files in the workspace.`.trim()
