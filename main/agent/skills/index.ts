// Skills: folders of instructions that the agent loads when a task calls for them.
import type { AgentSkill } from '../../../bridge/skills'

/**
 * Brings `agentSkillsFolder()` up to date and returns the skills that the agent may use, in listing order.
 * The runner calls it before every turn, and a failure fails that turn.
 */
export async function materializeSkills(): Promise<AgentSkill[]> {
  return []
}
