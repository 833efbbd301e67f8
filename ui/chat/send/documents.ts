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
): Pick<ChatMessage, 'contextFiles' | 'contextItems' | 'isAboutWholeText'> {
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
  return { contextFiles, contextItems, ...(wholeDocument && { isAboutWholeText: true as const }) }
}

export interface RequestDocuments {
  /** Documents of the library. The model gets their names, and they are searched for passages. */
  ofLibrary: ChatContextFile[]
  ofOutside: ChatContextFile[]
}

/** Returns the documents of a question. Without any, it refers to those of the last question that had some. */
export function documentsOfRequest(question: ChatMessage, earlier: readonly ChatMessage[]): RequestDocuments {
  const own = documentsOf(question)
  const documents = own.length ? own : documentsOf(earlier.findLast((one) => documentsOf(one).length))
  return {
    ofLibrary: documents.filter(({ path, workspaceId }) => path && workspaceId),
    ofOutside: documents.filter((file) => isHere(file) && !file.workspaceId && file.classify),
  }
}

/** Files that were attached on another computer are shown as such with their question, and not missed in later ones. */
const isHere = ({ path, isOnOtherComputer }: ChatContextFile) => Boolean(path) && !isOnOtherComputer

export interface Excerpts {
  /** The question to which they were attached. */
  owner?: ChatMessage
  images: ChatContextFile[]
  /** The texts that the user has marked. */
  passages: string[]
}

/** Returns the pictures and passages of a question. Without any, it refers to those of the last question that had some. */
export function excerptsOfRequest(
  question: ChatMessage,
  earlier: readonly ChatMessage[],
  model: string,
): Excerpts {
  const own = excerptsOf(question)
  if (hasExcerpts(own)) return own
  const last = excerptsOf(earlier.findLast((message) => hasExcerpts(excerptsOf(message))))
  const refused = earlier
    .flatMap(({ omissions = [] }) => omissions)
    .flatMap((one) => (one.kind === 'refusedImage' && one.model === model ? one.fileId : []))
  const images = last.images.filter((image) => isHere(image) && !refused.includes(image.fileId))
  return { ...last, images }
}

const hasExcerpts = ({ images, passages }: Excerpts) => images.length + passages.length > 0

function excerptsOf(owner: ChatMessage | undefined): Excerpts {
  return {
    owner,
    images: filesOf(owner).filter(isImageContextTarget),
    passages: passagesOf(owner),
  }
}

export function passagesOf(message: ChatMessage | undefined): string[] {
  const items = Array.isArray(message?.contextItems) ? message.contextItems : []
  return items.flatMap((item) => (item?.type === 'text' && item.text) || [])
}

export const isImageContextTarget = ({ classify, fileName, path }: ChatContextFile): boolean =>
  classify === 'image' || IMAGE_NAME.test(fileName || path || '')

const documentsOf = (message: ChatMessage | undefined): ChatContextFile[] =>
  filesOf(message).filter((file) => !isImageContextTarget(file))

/** Checks the list, because stored questions may come from other versions. */
function filesOf(message: ChatMessage | undefined): ChatContextFile[] {
  const files = message?.role === 'user' && Array.isArray(message.contextFiles) ? message.contextFiles : []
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
