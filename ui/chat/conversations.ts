// The chats of the workspace: one list about the whole library, and one for each document, which is loaded on demand.
import { observable, runInAction } from 'mobx'
import { customEvents, eventBus } from '../common/events'
import type { Sivu } from '../common/host'
import type { WorkspaceList, WorkspaceSession } from '../library'
import { forgetAgentSession } from './agent-session'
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
  /** When missing, the stored contexts are kept. */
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
      save: (list, base) =>
        conversation.saveGlobalConversations([...list] as never, base && ([...base] as never)),
    })
    session.register({ reload: () => this.#dropClosedLists() })
  }

  /** The chats about the whole library. */
  get conversations(): ConversationList {
    return this.#global.value
  }

  /** Loads the chats of a document unless they are loaded. Rejects when that fails; the next call tries again. */
  async ensureFileConversations(file: ChatDocument): Promise<ConversationList> {
    const key = documentKey(file)
    const known = this.#ofDocuments.get(key)
    if (known?.isOpen) return known.value
    const opening = this.#openings.get(key) ?? this.#open(file).finally(() => this.#openings.delete(key))
    this.#openings.set(key, opening)
    return (await opening).value
  }

  /** Loads the chats if an earlier attempt has failed. Chats that are not loaded are never overwritten. */
  async ensureOpen({ scene, file }: ConversationScope) {
    if (scene === 'file_chat' && file) await this.ensureFileConversations(file)
    else if (!this.#global.isOpen) {
      await this.#session.reload()
      if (!this.#global.isOpen) throw this.#global.failure ?? new Error('The chats are not loaded')
    }
  }

  /** Whether the chats of this scope are loaded and can be changed. */
  isOpen = (scope: ConversationScope): boolean => Boolean(this.#listOf(scope)?.isOpen)

  /** Finds a chat about a document only if the chats of that document are loaded. */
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

  /** Creates or changes a chat. The change is visible at once; the promise resolves when it is stored. */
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

  /** Deletes a chat. The event aborts requests that still run for it, and empties the panels that show it. */
  async deleteConversation(scope: ConversationScope, chatId: string) {
    const list = this.#listOf(scope)
    if (!chatId.trim() || !list) return
    const deletion = this.#session.change(list, (all) => all.filter((one) => one.chatId !== chatId))
    eventBus.emit(customEvents.deleteConversationItem, chatId)
    await deletion.finally(() => forgetAgentSession(this.#host, scope, chatId))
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
      save: (all, base) =>
        conversation.saveFileConversations(
          path,
          workspaceId || undefined,
          [...all] as never,
          base && ([...base] as never),
        ),
    })
    runInAction(() => this.#ofDocuments.set(documentKey(file), list))
    return list
  }

  /** Older versions kept all chats of a library in one list. After a failure, the next load tries again. */
  async #migrate() {
    try {
      await this.#host.conversation.migrateLegacyChatList()
    } catch (error) {
      console.error('The old list of chats was not taken over:', error)
    }
  }

  /** Drops the lists of a workspace that was left. They are closed, but not because of a failure. */
  #dropClosedLists() {
    runInAction(() => {
      for (const [key, list] of [...this.#ofDocuments])
        if (!list.isOpen && !list.failure) this.#ofDocuments.delete(key)
    })
  }
}

const memories = new WeakMap<readonly ChatMessage[], ChatMemory | undefined>()

/** Builds the memory on demand. The stored one is never used, because others may have written it. */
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
    name: update.name?.trim() || updateName(known, update.messages),
    updateTime: new Date(),
    contexts: update.contexts ?? known?.contexts ?? [],
    fileId: fileId ?? known?.fileId,
    sdkSessionId: update.sdkSessionId?.trim() || known?.sdkSessionId,
  }
  return { ...conversation, memory: memoryOf(conversation) }
}

/** Keeps a name that the user has given. A generated name is updated with the messages. */
function updateName(known: Conversation | undefined, messages: readonly ChatMessage[]): string {
  const isFromUser = known && known.name !== generateConversationTitle(known.chatMessages)
  return isFromUser ? known.name : generateConversationTitle(messages, known?.name)
}

const find = (list: WorkspaceList<ConversationList> | undefined, chatId: string) =>
  list?.value.find((one) => one.chatId === chatId)

const documentKey = ({ workspaceId = '', fileId }: ChatDocument) => `${workspaceId}/${fileId}`
