// Reads what belongs to a question, and composes the messages and the context that are sent for it.
import { isWholeTextRequest } from '../../../base/request-words'
import type { ChatRequestMessage, ContextPayload, QuestionPart } from '../../../bridge/ai'
import type { AgentService, QARetrievalSettings } from '../../common/ai-services'
import type { Sivu } from '../../common/host'
import type { ChatRun } from '../run'
import type { ChatContextFile, ChatMessage, ChatMode, Omission } from '../types'
import type { Amount, SentParts } from './amount'
import { composeContext, type GatheredContext, gatherContext } from './context'
import { documentsOfRequest, type Excerpts, excerptsOfRequest } from './documents'
import { historyOf, toRequestMessages } from './history'
import {
  getImageMimeType,
  type ImagePart,
  isAgentSupportedImageMimeType,
  readImageContextPart,
} from './images'
import { buildRetrievalQuery } from './query'

export interface Question {
  message: ChatMessage
  /** Its text as the user has written it in this panel. Other stored questions that are asked again have none. */
  parts?: readonly QuestionPart[]
  /** The messages before it, oldest first. */
  earlier: readonly ChatMessage[]
  serviceId: string
  modelId: string
  services: readonly AgentService[]
  retrieval: QARetrievalSettings
  /** The instructions of the chosen preset. */
  system?: string
  sdkSessionId?: string
  workspacePathOf(workspaceId?: string): string | undefined
  /** Called for a picture whose format the mode doesn't support. */
  refuseImage(image: ChatContextFile): void
  /** Called before sending, when the model does not get the whole text of every document. */
  reportOmissions(omissions: Omission[]): void
}

export interface RequestParts {
  mode: ChatMode
  message: ChatMessage
  history: readonly ChatMessage[]
  excerpts: Excerpts
  images: ReadImage[]
  context: GatheredContext
  workspaceId?: string
  /** The service and the model, as omissions name them. */
  model: string
}

interface ReadImage {
  file: ChatContextFile
  /** Undefined for a picture that could not be read. */
  part?: ImagePart
}

/** Returns undefined when the question was stopped meanwhile. */
export async function readParts(
  host: Sivu,
  run: ChatRun,
  { message, earlier, serviceId, modelId, services, retrieval, refuseImage }: Question,
): Promise<RequestParts | undefined> {
  const model = `${serviceId}/${modelId}`
  const documents = documentsOfRequest(message, earlier)
  const history = historyOf(message, earlier, model)
  const excerpts = excerptsOfRequest(message, history, model)
  const images = await Promise.all(
    excerpts.images.map(async (file): Promise<ReadImage> => {
      if (run.mode === 'service' || isAgentSupportedImageMimeType(getImageMimeType(file)))
        return { file, part: await readImageContextPart(host, file) }
      if (excerpts.owner === message) refuseImage(file)
      return { file }
    }),
  )
  if (run.isStopped) return undefined
  const context = await gatherContext(host, {
    query: buildRetrievalQuery(message.content, earlier),
    isAboutWholeText: message.isAboutWholeText === true || isWholeTextRequest(message.content),
    documents,
    services,
    retrieval,
    mode: run.mode,
    signalId: run.chatId,
    isStopped: () => run.isStopped,
  })
  return (
    context && {
      mode: run.mode,
      message,
      history,
      excerpts,
      images,
      context,
      workspaceId: documents.ofLibrary[0]?.workspaceId,
      model,
    }
  )
}

export interface ComposedRequest extends SentParts {
  messages: ChatRequestMessage[]
  contextPayload?: ContextPayload
  omissions: Omission[]
}

export function composeRequest(parts: RequestParts, amount: Amount): ComposedRequest {
  const { mode, message, context, excerpts, model } = parts
  const history = parts.history.slice(amount.start)
  // The pictures and passages of an earlier question are left out together with it.
  const isOwnerSent = [...history, message].some((one) => one === excerpts.owner)
  const images = isOwnerSent ? parts.images : []
  const isSent = (part: ImagePart) => charsOf(part) < amount.imageLimitChars
  const imageParts = images.flatMap(({ part }) => (part && isSent(part) ? part : []))
  const limit = amount.textChars === undefined ? undefined : { model, chars: amount.textChars }
  // An agent has the earlier pictures and passages in its session. A new session gets them with their own question.
  const isInHistory = mode === 'agent' && excerpts.owner !== message
  const { payload: contextPayload, omissions } = composeContext(
    context,
    isOwnerSent && !isInHistory ? excerpts.passages : [],
    limit,
  )
  for (const { file, part } of images) {
    const { fileId, fileName } = file
    if (!part && isInHistory) continue // The session may still contain it.
    if (!part) omissions.push({ fileId, fileName, kind: 'unreadableImage' })
    else if (!isSent(part)) {
      const isTooLarge = amount.imageLimitChars > 0 && { isTooLarge: true as const }
      omissions.push({ fileId, fileName, kind: 'refusedImage', model, ...isTooLarge })
    }
  }
  if (amount.start) {
    const firstSentId = (history[0] ?? message).messageId
    omissions.push({ kind: 'earlierMessages', count: amount.start, model, firstSentId })
  }
  const pictures = { owner: isInHistory ? excerpts.owner : message, parts: imageParts }
  return {
    history,
    contextPayload,
    imageChars: imageParts.map(charsOf),
    messages: toRequestMessages(history, message, mode, pictures),
    omissions,
  }
}

const charsOf = ({ image_url }: ImagePart) => image_url.url.length
