/*
 * Maps the skill requests of the window to the functions that list, install, delete and generate
 * skills. Each handler does its work in a callback handed to `reply`, together with the message
 * for a failure. No state is kept here: the roots are worked out again for each request.
 */
import { textOf } from '../../../base/values'
import type { GroupContext, Handlers } from '../../host'
import { reply } from '../reply'
import { generateSkillFromPlugin } from './from-plugin/generate'
import { listSkills } from './loader'
import {
  builtInSkillsRoot,
  codexSkillsRoot,
  defaultUserSkillsRoot,
  isCodexLibraryEnabled,
  userSkillsRoot,
} from './roots'
import { deleteSkill, installSkill } from './user-skills'

/**
 * `satisfies` checks the keys and results against `Handlers` but keeps the exact type of each
 * handler, so a caller can use one by its key and get its own result type.
 */
export const skillRequests = ({ platform }: Pick<GroupContext, 'platform'>) =>
  ({
    'agent.listSkills': () =>
      reply('Failed to list agent skills', async () => {
        const skills = await listSkills()
        console.log('[agent][skills:list]', { root: builtInSkillsRoot(), count: skills.length })
        // The window can only load files from registered folders, and a skills folder may lie anywhere.
        for (const { previewImagePath, path } of skills) if (previewImagePath) platform.files.allow(path)
        // The folders are registered before the list goes out, so no preview path reaches the
        // window ahead of its permission.
        return skills
      }),

    'agent.getSkillRoots': () =>
      reply('Failed to resolve skill roots', async () => ({
        builtInRoot: builtInSkillsRoot(),
        workspaceRoot: null,
        userRoot: userSkillsRoot(),
        defaultUserRoot: defaultUserSkillsRoot(),
        codexRoot: codexSkillsRoot(),
        useCodexLibrary: isCodexLibraryEnabled(),
      })),

    'agent.installSkill': (request) =>
      reply('Failed to install skill', async () => ({
        target: 'user' as const,
        targetPath: await installSkill(request),
      })),

    'agent.deleteSkill': (request) =>
      reply('Failed to delete skill', () => deleteSkill(textOf(request.skillPath))),

    'agent.generateSkillFromPlugin': (request) =>
      reply('Failed to generate skill from plugin', () => generateSkillFromPlugin(request)),
  }) satisfies Handlers
