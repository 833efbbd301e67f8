// Lets an AI service write a storyboard. Without a service, or when it fails, the fallback is used and the reply
// contains the reason.
import { extractJSONFromText, extractObjectFromText } from '../../../base/extract-json'
import { isRecord, messageOf, textOf } from '../../../base/values'
import type { KnowledgeBriefRequest } from '../../../bridge/video-projects'
import { listAgentServices, streamServiceChat } from '../../agent'
import { appLogger, createUuid, notify } from '../../host'
import { AnswerPushes } from '../../plugins'
import type { TemplateId } from '../composition/templates'
import { hyperframesWindow } from '../desktop'
import { firstText, truncateText } from '../text'
import type { WebsiteContent } from '../website/website-content'
import { normalizeStoryboardScenes } from './normalize-scenes'
import { buildTemplateScenePrompt } from './scene-prompt'
import { resolveHyperframesChatService } from './service-choice'
import { sourceDisplayName } from './source-name'
import type { Storyboard } from './storyboard'

/** Some models think for minutes before their first word. */
const INACTIVITY_TIMEOUT_MS = 3 * 60_000

/**
 * The fallback serves twice: it is the whole result when the service fails, and it fills the gaps
 * when the service's answer is incomplete.
 */
export interface StoryboardRequest {
  fallback: Storyboard
  stylePrompt: string
  sceneCount: number
  templateId: TemplateId
  serviceId?: string
  modelId?: string
}

/**
 * When aiUsed is false, storyboard is the unchanged fallback and aiError says why.
 */
export interface StoryboardResult {
  storyboard: Storyboard
  aiUsed: boolean
  aiError?: string
}

/** The differences between the two kinds of project. */
interface Assignment {
  /** The beginning of the chat's id. */
  signal: string
  logText: string
  temperature: number
  instructions: string[]
  /**
   * Sent as JSON in the user's message, while the instructions go into the system prompt.
   */
  material: object
  /** Fields of the answer that describe the video, the best first. */
  descriptionFields: string[]
}

/**
 * The page's headings are passed whole, but only its first 18 paragraphs, which limits the length
 * of the question.
 */
export const generateWebsiteStoryboard = (request: StoryboardRequest, source: WebsiteContent) =>
  generateStoryboard(request, {
    signal: 'hyperframes-storyboard',
    logText: 'AI storyboard generation failed:',
    temperature: 0.55,
    instructions: [
      'You are a senior video producer creating Hyperframes website-to-video storyboards.',
      'Return ONLY valid JSON. No markdown.',
      'The JSON schema is:',
      '{ title: string, subtitle: string, hook: string, scenes: [{ id: string, title: string, subtitle: string, voiceover: string, visual: string, bullets: string[], durationSeconds: number }] }',
      `Create exactly ${request.sceneCount} scenes. Make it feel like a polished product/knowledge explainer, not a website summary dump.`,
      'Every scene must include visible title text, short supporting text, and voiceover.',
    ],
    material: {
      sourceUrl: source.url,
      title: source.title,
      description: source.description,
      headings: source.headings,
      paragraphs: source.paragraphs.slice(0, 18),
    },
    descriptionFields: ['subtitle', 'hook'],
  })

/**
 * Missing lists count as empty. The limits keep the question bounded: 8 documents of 8000
 * characters and 12 hits of 900 make about 74,800 characters of excerpts at most.
 */
export const generateKnowledgeStoryboard = (
  request: StoryboardRequest,
  { query, files = [], documentContexts = [], retrievalHits = [] }: KnowledgeBriefRequest,
) =>
  generateStoryboard(request, {
    signal: 'hyperframes-knowledge-storyboard',
    logText: 'AI knowledge storyboard generation failed:',
    temperature: 0.45,
    instructions: [
      'You are a senior knowledge producer creating Hyperframes storyboards from local RAG retrieval results.',
      'Return ONLY valid JSON. No markdown.',
      'The JSON schema is:',
      '{ title: string, subtitle: string, scenes: [{ id: string, title: string, voiceover: string, visual: string, bullets: string[], durationSeconds: number }] }',
      `Create exactly ${request.sceneCount} scenes. Every scene must stay grounded in the retrieval excerpts and mention evidence, source scope, or citation cues.`,
      'Do not invent facts that are not supported by the excerpts.',
    ],
    material: {
      question: query,
      selectedSources: files.slice(0, 24).map((file) => {
        // Fields are picked by name, so that whatever else a file's record holds isn't sent to the
        // service.
        const { fileId, classify, path, link } = file
        return { fileId, name: sourceDisplayName(file), classify, path, link }
      }),
      documentContexts: documentContexts
        .slice(0, 8)
        .map(({ fileId, fileName, classify, fullLength, truncated, text }) => {
          return { fileId, fileName, classify, fullLength, truncated, text: truncateText(text, 8000) }
        }),
      retrievalHits: retrievalHits.slice(0, 12).map(({ fileId, fileName, locator, similarity, text }) => {
        return { fileId, fileName, locator, similarity, text: truncateText(text, 900) }
      }),
    },
    descriptionFields: ['subtitle'],
  })

/**
 * Turns each error of the request into a result with the fallback, so callers need no error
 * handling of their own and look at aiUsed instead.
 */
async function generateStoryboard(
  request: StoryboardRequest,
  assignment: Assignment,
): Promise<StoryboardResult> {
  const { fallback, serviceId, modelId } = request
  // Checked before anything is sent, so this case neither opens a chat in the window nor writes a
  // warning to the log.
  if (!textOf(serviceId) || !textOf(modelId)) {
    return { storyboard: fallback, aiUsed: false, aiError: 'AI service or model is not configured.' }
  }
  try {
    // Awaited inside the try, because a rejection would otherwise pass the catch and reach the
    // caller.
    return { storyboard: await askForStoryboard(request, assignment), aiUsed: true }
  } catch (error) {
    appLogger.warn(assignment.logText, error)
    const aiError = messageOf(error) || 'AI storyboard generation failed.'
    return { storyboard: fallback, aiUsed: false, aiError }
  }
}

/**
 * Streams the answer, showing it in the window as it grows, and then builds the storyboard from
 * the complete text. It throws on failure and leaves the fallback to generateStoryboard.
 */
async function askForStoryboard(
  { fallback, stylePrompt, sceneCount, templateId, serviceId, modelId }: StoryboardRequest,
  { signal, temperature, instructions, material, descriptionFields }: Assignment,
): Promise<Storyboard> {
  const window = hyperframesWindow()
  // An error while listing or choosing a service also ends in the caller's catch, before a chat
  // has been announced to the window.
  const choice = resolveHyperframesChatService(await listAgentServices(), serviceId, modelId)
  // Created once for the whole answer, so each progress message carries the same ids and belongs
  // to the same chat message.
  const origin = {
    chatId: `${signal}:${createUuid()}`,
    messageId: createUuid(),
    scene: 'global_chat' as const,
  }
  const answer = new AnswerPushes((progress) => notify(window, 'chat:progress', { ...origin, ...progress }))
  // The material comes first, so these three settings would win over fields of the same name in
  // it.
  const question = { ...material, style: stylePrompt, template: templateId, sceneCount }
  const inactivity = new AbortController()
  // Started before the request, so the wait for the first piece counts too.
  const timer = setTimeout(() => inactivity.abort(), INACTIVITY_TIMEOUT_MS)
  const pieces = streamServiceChat(
    { service: { ...choice.service, sdkBaseURL: choice.endpoint }, modelId: choice.modelId },
    {
      scene: origin.scene,
      system: [...instructions, buildTemplateScenePrompt(templateId)].join('\n'),
      messages: [{ role: 'user', content: JSON.stringify(question, null, 2) }],
      temperature,
      contextAlreadyInjected: true,
    },
    inactivity.signal, // Only the timeout aborts this request.
  )
  try {
    for await (const piece of pieces) {
      // Restarts the full three minutes, so the limit applies to each pause and not to the whole
      // answer. An answer that takes ten minutes is accepted if a piece arrives every minute.
      timer.refresh()
      answer.add(piece)
    }
  } catch (error) {
    // An aborted request fails with an error that says little to the user. This message ends up in
    // aiError, and the original stays as the cause for the log.
    throw inactivity.signal.aborted
      ? new Error('The AI service has stopped answering.', { cause: error })
      : error
  } finally {
    // Also needed after a success, because the timer would otherwise stay pending for up to three
    // minutes.
    clearTimeout(timer)
  }
  // Comes after the loop, so that progress still held back is sent before the text is evaluated.
  answer.flush()

  // An object is preferred. Other JSON is accepted too: it has no title or description fields, so
  // those come from the fallback, but the scenes are still looked for in the value itself.
  const value = extractObjectFromText(answer.text) ?? extractJSONFromText(answer.text)
  if (value === null) throw new Error('AI response did not contain valid JSON.')
  const fields = isRecord(value) ? value : {}
  // Keeps the order of preference. For a website the candidates are the answer's subtitle, then
  // its hook, and last the fallback's description.
  const description = descriptionFields.map((field) => fields[field])
  // The fallback is spread first, so the fields below replace its values and everything that the
  // model isn't asked for stays as it was.
  return {
    ...fallback,
    sourceTitle: truncateText(firstText(fields.title, fallback.sourceTitle), 120),
    sourceDescription: truncateText(firstText(...description, fallback.sourceDescription), 260),
    scenes: normalizeStoryboardScenes(value, fallback.scenes, sceneCount),
    ai: { serviceId: choice.service.id, modelId: choice.modelId, generatedAt: new Date().toISOString() },
  }
}
