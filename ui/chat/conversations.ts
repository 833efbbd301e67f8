// The chats of the workspace: one list about the library as a whole, and one beside each document, which is read when
// it is first needed.
import { observable, runInAction } from 'mobx'
import { customEvents, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import type { WorkspaceList, WorkspaceSession } from '../library'
import { buildChatMemory } from './memory'
import { fromStored } from './stored-conversations'
import { generateConversationTitle } from './title'
import type {
  ChatContext,
  ChatDocument,
  ChatMemory,
  ChatMessage,
  Conversation,
  ConversationScope,
  StoredChatScene,
} from './types'

type ConversationList = readonly Conversation[]

export interface ConversationUpdate {
  messages: readonly ChatMessage[]
  /** What is left out stays as it is. */
  contexts?: readonly ChatContext[]
  /** Given by the user. Without one the first question names the chat. */
  name?: string
  sdkSessionId?: string
}

export class ConversationStore {
  readonly #host: Sivu
  readonly #session: WorkspaceSession
  readonly #global: WorkspaceList<ConversationList>
  /** By workspace and document: a saved web page has the same id in every workspace. */
  readonly #ofDocuments = observable.map<string, WorkspaceList<ConversationList>>({}, { deep: false })
  readonly #openings = new Map<string, Promise<WorkspaceList<ConversationList>>>()

  constructor(host: Sivu, session: WorkspaceSession) {
    const { conversation } = host
    this.#host = host
    this.#session = session
    this.#global = session.list<ConversationList>({
      name: 'chats',
      initial: [],
      load: async () => {
        await this.#migrate()
        return fromStored(await conversation.getGlobalConversations())
      },
      save: (list) => conversation.saveGlobalConversations([...list] as never),
    })
    session.register({ reload: () => this.#forgetLeftLists() })
  }

  /** About the library as a whole. */
  get conversations(): ConversationList {
    return this.#global.value
  }

  /** Reads the chats of a document unless they are there. Fails when they cannot be read; the next call tries again. */
  async ensureFileConversations(file: ChatDocument): Promise<ConversationList> {
    const key = documentKey(file)
    const known = this.#ofDocuments.get(key)
    if (known?.isOpen) return known.value
    const opening = this.#openings.get(key) ?? this.#open(file).finally(() => this.#openings.delete(key))
    this.#openings.set(key, opening)
    return (await opening).value
  }

  /** Reads again what could not be read before. Chats that were not read are never written. */
  async ensureOpen({ scene, file }: ConversationScope) {
    if (scene === 'file_chat' && file) await this.ensureFileConversations(file)
    else if (!this.#global.isOpen) {
      await this.#session.reload()
      if (!this.#global.isOpen) throw this.#global.failure ?? new Error('The chats are not loaded')
    }
  }

  /** Whether chats of this kind can be changed right now. */
  isOpen = (scope: ConversationScope): boolean => Boolean(this.#listOf(scope)?.isOpen)

  /** Finds chats about documents only where the document's chats have been read. */
  getConversation(chatId: string): Conversation | undefined {
    const lists = [this.#global, ...this.#ofDocuments.values()]
    for (const list of lists) {
      const found = find(list, chatId)
      if (found) return found
    }
    return undefined
  }

  getConversationInScope = (scope: ConversationScope, chatId: string): Conversation | undefined =>
    find(this.#listOf(scope), chatId)

  /** Last changed first. */
  listConversations(scene: StoredChatScene, file?: ChatDocument | null): Conversation[] {
    const list = this.#listOf({ scene, file })?.value ?? []
    return list.toSorted((a, b) => b.updateTime.getTime() - a.updateTime.getTime())
  }

  /** Creates or changes a chat. It shows at once; the promise tells when it is stored. */
  async upsertConversation(scope: ConversationScope, chatId: string, update: ConversationUpdate) {
    const list = this.#listOf(scope)
    if (!chatId.trim()) return
    if (!list) throw new Error('The chats of the document have not been read')
    const known = find(list, chatId)
    if (!known && !update.messages.length) return
    const changed = changeConversation(known, chatId, update, scope.file?.fileId)
    await this.#session.change(list, (all) =>
      all.some((one) => one.chatId === chatId)
        ? all.map((one) => (one.chatId === chatId ? changed : one))
        : [...all, changed],
    )
  }

  /** Whoever works for the chat hears of it and ends. */
  async deleteConversation(scope: ConversationScope, chatId: string) {
    const list = this.#listOf(scope)
    if (!chatId.trim() || !list) return
    const deletion = this.#session.change(list, (all) => all.filter((one) => one.chatId !== chatId))
    eventBus.emit(customEvents.deleteConversationItem, chatId)
    await deletion
  }

  #listOf({ scene, file }: ConversationScope): WorkspaceList<ConversationList> | undefined {
    if (scene === 'global_chat') return this.#global
    return file ? this.#ofDocuments.get(documentKey(file)) : undefined
  }

  async #open(file: ChatDocument) {
    const { path, workspaceId, name } = file
    if (!path) throw new Error(`"${name ?? file.fileId}" is not in the library and keeps no chats`)
    const { conversation } = this.#host
    const list = await this.#session.open<ConversationList>({
      name: `chats about ${name ?? file.fileId}`,
      initial: [],
      load: async () => fromStored(await conversation.getFileConversations(path, workspaceId || undefined)),
      save: (all) => conversation.saveFileConversations(path, workspaceId || undefined, [...all] as never),
    })
    runInAction(() => this.#ofDocuments.set(documentKey(file), list))
    return list
  }

  /** A library of an older version keeps all chats in one list. The next start tries again. */
  async #migrate() {
    try {
      await this.#host.conversation.migrateLegacyChatList()
    } catch (error) {
      console.error('The old list of chats was not taken over:', error)
    }
  }

  /** A list that was closed, and did not fail, belongs to a workspace that was left. */
  #forgetLeftLists() {
    runInAction(() => {
      for (const [key, list] of [...this.#ofDocuments])
        if (!list.isOpen && !list.failure) this.#ofDocuments.delete(key)
    })
  }
}

const memories = new WeakMap<readonly ChatMessage[], ChatMemory | undefined>()

/** Made when it is first needed. What the disk says is never believed: others may have written it. */
export function memoryOf({ chatMessages, name }: Conversation): ChatMemory | undefined {
  if (!memories.has(chatMessages)) memories.set(chatMessages, buildChatMemory(chatMessages, name))
  return memories.get(chatMessages)
}

function changeConversation(
  known: Conversation | undefined,
  chatId: string,
  update: ConversationUpdate,
  fileId: string | undefined,
): Conversation {
  const conversation: Conversation = {
    ...known,
    chatId,
    chatMessages: update.messages,
    name: update.name?.trim() || nameAfter(known, update.messages),
    updateTime: new Date(),
    contexts: update.contexts ?? known?.contexts ?? [],
    fileId: fileId ?? known?.fileId,
    sdkSessionId: update.sdkSessionId?.trim() || known?.sdkSessionId,
  }
  return { ...conversation, memory: memoryOf(conversation) }
}

/** A name that the user gave stays; one that was made from the messages follows them. */
function nameAfter(known: Conversation | undefined, messages: readonly ChatMessage[]): string {
  const isOwn = known && known.name !== generateConversationTitle(known.chatMessages)
  return isOwn ? known.name : generateConversationTitle(messages, known?.name)
}

const find = (list: WorkspaceList<ConversationList> | undefined, chatId: string) =>
  list?.value.find((one) => one.chatId === chatId)

const documentKey = ({ workspaceId = '', fileId }: ChatDocument) => `${workspaceId}/${fileId}`
