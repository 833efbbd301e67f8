// Finds the documents of a question, and creates the records of them that are stored with it.
import { shorten } from '../../../base/cut-text'
import { storeMessage } from '../../common/texts'
import type { ChatContext, ChatContextFile, ChatContextItem, ChatDocument, ChatMessage } from '../types'

const MAX_PREVIEW_CHARS = 80
const IMAGE_NAME = /\.(?:jpe?g|png|gif|bmp|webp|svg)$/i

/** Returns what is stored with a question about its documents and passages. Each document is included only once. */
export function contextsOfQuestion(
  contexts: readonly ChatContext[],
  wholeDocument: ChatDocument | undefined,
  resolve: (context: ChatContext) => ChatDocument | undefined,
): { contextFiles: ChatContextFile[]; contextItems: ChatContextItem[] } {
  const contextFiles: ChatContextFile[] = []
  const contextItems: ChatContextItem[] = []
  const addFile = (document: ChatDocument) => {
    const file = toContextFile(document)
    if (!file.fileId || contextFiles.some(({ fileId }) => fileId === file.fileId)) return
    contextFiles.push(file)
    contextItems.push({ type: 'file', id: file.fileId, title: file.fileName, ...file })
  }
  if (wholeDocument) addFile(wholeDocument)
  for (const context of contexts) {
    if (context.fileId) addFile({ ...context, ...resolve(context), fileId: context.fileId })
    else if (context.text?.trim())
      contextItems.push(toTextItem({ ...context, text: context.text.trim() }, contextItems.length))
  }
  return { contextFiles, contextItems }
}

export interface RequestDocuments {
  images: ChatContextFile[]
  /** Documents of the library. The model gets their names, and they are searched for passages. */
  ofLibrary: ChatContextFile[]
  ofOutside: ChatContextFile[]
}

/** Returns the documents of a question. Without any, it refers to those of the last question that had some. */
export function documentsOfRequest(question: ChatMessage, earlier: readonly ChatMessage[]): RequestDocuments {
  const own = filesOf(question)
  const ownDocuments = own.filter((file) => !isImageContextTarget(file))
  const documents = ownDocuments.length ? ownDocuments : getLatestBoundFileTargets(earlier)
  return {
    images: own.filter(isImageContextTarget),
    ofLibrary: documents.filter(({ path, workspaceId }) => path && workspaceId),
    ofOutside: documents.filter(({ path, workspaceId, classify }) => path && !workspaceId && classify),
  }
}

export const isImageContextTarget = ({ classify, fileName, path }: ChatContextFile): boolean =>
  classify === 'image' || IMAGE_NAME.test(fileName || path || '')

function getLatestBoundFileTargets(messages: readonly ChatMessage[]): ChatContextFile[] {
  for (const message of messages.toReversed()) {
    const documents = message.role === 'user' ? filesOf(message) : []
    const bound = documents.filter((file) => !isImageContextTarget(file))
    if (bound.length) return bound
  }
  return []
}

/** Checks the list, because stored questions may come from other versions. */
function filesOf({ contextFiles }: ChatMessage): ChatContextFile[] {
  const files = Array.isArray(contextFiles) ? contextFiles : []
  const known = files.filter((file) => file?.fileId)
  return [...new Map(known.map((file) => [file.fileId, file])).values()]
}

const toContextFile = ({
  fileId,
  name,
  classify,
  path,
  workspaceId,
  isOnOtherComputer,
}: ChatDocument): ChatContextFile => ({
  fileId: fileId.trim(),
  fileName: name?.trim() || fileId,
  classify,
  path: path?.trim() || undefined,
  workspaceId: workspaceId?.trim() || undefined,
  ...(isOnOtherComputer === true && { isOnOtherComputer }),
})

function toTextItem(
  { id, text, name, classify }: { id?: string; text: string; name?: string; classify?: string },
  index: number,
): ChatContextItem {
  return {
    type: 'text',
    id: id || `text-context-${index}`,
    title: name?.trim() || storeMessage('sivu67', '文本内容'),
    classify: classify || 'text',
    preview: shorten(text.replace(/\s+/g, ' '), MAX_PREVIEW_CHARS),
    text,
  }
}
