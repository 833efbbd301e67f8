// Answers the requests about video projects, and checks their arguments. Errors are returned as failure replies.
import { z } from 'zod'
import { isRecord, messageOf, textOf } from '../../base/values'
import type { ProjectCommandRequest, RuntimeInstallReply, VideoReply } from '../../bridge/video-projects'
import { appLogger, openPath } from '../host'
import { cancelHyperframesTask } from './commands/command-task'
import { openHyperframesPreview } from './commands/preview'
import { runHyperframesCommand } from './commands/project-command'
import { hyperframesDesktop } from './desktop'
import { createKnowledgeBriefProject } from './projects/knowledge-project'
import { createWebsiteVideoProject } from './projects/website-project'
import { installHyperframesRuntime } from './runtime/install'
import { getHyperframesRuntimeStatus } from './runtime/runtime-status'

export const getRuntimeStatus = () => ({ success: true as const, data: getHyperframesRuntimeStatus() })

/**
 * Combines the outcome of the installation with the status, which is read afterwards in both
 * cases, so that it shows what is installed now. After a failure the message is in the reply and
 * also in `data.error`, where it replaces an error from the status.
 */
export async function installRuntime(): Promise<RuntimeInstallReply> {
  const installed = await reply(
    'Failed to install Hyperframes runtime',
    'Failed to install Hyperframes runtime:',
    installHyperframesRuntime,
  )
  const data = getHyperframesRuntimeStatus()
  return installed.success
    ? { success: true, data }
    : { success: false, error: installed.error, data: { ...data, error: installed.error } }
}

/** A field of another type counts as missing. */
const text = z.string().optional().catch(undefined)
/**
 * Text isn't converted here: a scene count of `"6"` reaches `clampSceneCount` as a string.
 */
const numberOrText = z.union([z.number(), z.string()]).optional().catch(undefined)
const record = z.record(z.string(), z.unknown()).optional().catch(undefined)
/**
 * Anything but an array becomes an empty list, and entries that are no records are dropped: `[{
 * id: 1 }, 3, null]` becomes `[{ id: 1 }]`.
 */
const records = z
  .array(z.unknown())
  .catch([])
  .transform((list) => list.filter(isRecord))

/**
 * The fields that both kinds of video share. Each one falls back to undefined, so a wrong type
 * leads to the project code's default instead of a failure.
 */
const videoRequest = {
  sceneCount: numberOrText,
  stylePrompt: text,
  templateId: text,
  serviceId: text,
  modelId: text,
  enableNarration: z.boolean().optional().catch(undefined),
  ttsPluginId: text,
  ttsVoice: text,
  ttsSpeed: numberOrText,
  ttsLanguage: text,
}

/**
 * A missing address becomes empty text, which the project code rejects with its own message. In
 * `manualImagePaths` a wrong entry becomes empty text and isn't dropped, so the others keep their
 * positions: `['a.png', 5, 'b.png']` becomes `['a.png', '', 'b.png']`.
 */
const websiteRequest = openObject({
  ...videoRequest,
  url: z.string().catch(''),
  imageMode: text,
  imageServiceId: text,
  imageModelId: text,
  manualImagePaths: z.array(z.string().catch('')).optional().catch(undefined),
})

/**
 * Parsing happens inside the callback, so an exception from it would also end as a failure reply.
 */
export const createWebsiteVideo = (request: unknown) =>
  reply('Failed to create project', 'Failed to create hyperframes website video project:', () =>
    createWebsiteVideoProject(websiteRequest.parse(request)),
  )

/**
 * The lists are arrays after parsing, even if the request had none. The last three fields can be
 * undefined.
 */
const knowledgeRequest = openObject({
  ...videoRequest,
  query: z.string().catch(''),
  files: records,
  documentContexts: records,
  retrievalHits: records,
  retrievalStats: record,
  embedding: record,
  rerank: record,
})

export const createKnowledgeBrief = (request: unknown) =>
  reply(
    'Failed to create knowledge brief project',
    'Failed to create hyperframes knowledge brief project:',
    () => createKnowledgeBriefProject(knowledgeRequest.parse(request)),
  )

const commandRequest = openObject({ projectPath: z.string().catch(''), command: z.string().catch('') })

export const runProjectCommand = (request: unknown) =>
  reply('Failed to run command', 'Failed to run Hyperframes project command:', () =>
    runHyperframesCommand(commandRequest.parse(request) as ProjectCommandRequest),
  )

export const openPreview = (projectPath: unknown) =>
  reply('Failed to open preview', 'Failed to open Hyperframes preview:', () =>
    openHyperframesPreview(textOf(projectPath)),
  )

/** Returns at once, because the system shows whether the path was opened. */
export function openProjectPath(path: unknown) {
  if (typeof path !== 'string' || !path) return { success: false as const, error: 'Missing path' }
  // Nobody waits for this promise, so it needs a `catch` of its own; otherwise a failure would be
  // an unhandled rejection.
  openPath(hyperframesDesktop().platform.shell, path).catch((error) =>
    appLogger.warn('A path was not opened:', error),
  )
  return { success: true as const }
}

export const cancelTask = (taskId: unknown) => ({ success: cancelHyperframesTask(textOf(taskId)) })

/**
 * Turns the outcome of `work` into a reply, so that the caller has to check `success` and gets no
 * rejection from `work`. The log gets the whole error, the reply only its message.
 */
async function reply<Data>(
  fallback: string,
  logText: string,
  work: () => Promise<Data>,
): Promise<VideoReply<Data>> {
  try {
    // The `await` is needed for the `catch` below to see a rejection.
    return { success: true, data: await work() }
  } catch (error) {
    appLogger.error(logText, error)
    // `fallback` is only used for an error without a message.
    return { success: false, error: messageOf(error) || fallback }
  }
}

/** Anything but an object counts as an empty one. */
function openObject<Shape extends z.ZodRawShape>(shape: Shape) {
  // `z.object` drops keys that the shape doesn't name, so a new field of a request has to be added
  // to its shape before the project code can see it.
  return z.preprocess((value) => (isRecord(value) ? value : {}), z.object(shape))
}
