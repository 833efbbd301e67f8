import { join } from 'node:path'
import { resolveUserDataPath } from '../host'

/** The agent's process keeps its settings and sessions here instead of in the user's home folder. */
export const agentHomeFolder = () => resolveUserDataPath('agent-home')

/** The agent's process loads its skills from this folder. */
export const agentSkillsFolder = () => join(agentHomeFolder(), 'skills')
