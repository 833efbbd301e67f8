// The folders that skills come from. The settings are read at every call, so a change applies to the next turn.
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { textOf } from '../../../base/values'
import { readSetting, resolveResourcePath, resolveUserDataPath } from '../../host'

export const builtInSkillsRoot = () => resolveResourcePath('../skills', './resources/skills')

export const defaultUserSkillsRoot = () => resolveUserDataPath('agent-skills')

export const userSkillsRoot = () =>
  resolve(textOf(readSetting('agentSkill')?.userRoot) || defaultUserSkillsRoot())

export const codexSkillsRoot = () => join(homedir(), '.codex', 'skills')

export const isCodexLibraryEnabled = () => readSetting('agentSkill')?.useCodexLibrary === true
