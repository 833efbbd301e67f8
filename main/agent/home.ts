import { join } from 'node:path'
import { resolveUserDataPath } from '../host'

/** The agent's process keeps its settings and sessions here instead of in the user's home folder. */
export const agentHomeFolder = () => resolveUserDataPath('agent-home')

/** The agent's process loads its skills from this folder. */
export const agentSkillsFolder = () => join(agentHomeFolder(), 'skills')

/**
 * The agent's process works in this folder, which stays empty: it runs and obeys what it finds in its working folder, such
 * as a program that `.git/config` names, and a library may come from a stranger.
 */
export const agentWorkingFolder = () => join(agentHomeFolder(), 'empty')
