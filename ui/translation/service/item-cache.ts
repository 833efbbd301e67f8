// Keeps the finished items of calls that failed or were stopped, so that the next try does not pay for them again.
import { chunk } from 'es-toolkit'

/** Translations by their source text. */
export type Translations = Map<string, string>

/** A scope is everything besides the text on which a translation depends. No operation rejects. */
export interface ItemCache {
  read(scope: string): Promise<Translations>
  add(scope: string, items: Translations): Promise<void>
  remove(scope: string, texts: string[]): Promise<void>
}

interface StoredItem {
  /** The scope is hashed, since it holds the whole glossary. */
  scope: string
  text: string
  translation: string
  savedAt: number
}

const DATABASE = 'translation-cache'
const STORE = 'items'
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000
/** Deleting the thousands of items of a book at once would block the window. */
const DELETES_PER_TASK = 100

/** Stores items in the window's own storage: outside every library, and shared with the quick-translate window. */
export class StoredItemCache implements ItemCache {
  #database: Promise<IDBDatabase> | undefined
  /** Operations start in the order of the calls, although each first waits for its hash. */
  #started: Promise<unknown> = Promise.resolve()

  async read(scope: string): Promise<Translations> {
    let request: IDBRequest<StoredItem[]> | undefined
    const isRead = await this.#transact(scope, (store, hash) => {
      store.index('savedAt').openCursor(IDBKeyRange.upperBound(Date.now() - MAX_AGE_MS)).onsuccess =
        deleteEach
      request = store.getAll(IDBKeyRange.bound([hash], [hash, []]))
    })
    const items = (isRead && request?.result) || []
    const fresh = items.filter(({ savedAt }) => savedAt > Date.now() - MAX_AGE_MS)
    return new Map(fresh.map(({ text, translation }) => [text, translation]))
  }

  async add(scope: string, items: Translations) {
    await this.#transact(scope, (store, hash) => {
      for (const [text, translation] of items)
        store.put({ scope: hash, text, translation, savedAt: Date.now() } satisfies StoredItem)
    })
  }

  async remove(scope: string, texts: string[]) {
    await this.#transact(scope, (store, hash) => {
      const slices = chunk(texts, DELETES_PER_TASK)
      const deleteNextSlice = () => {
        const requests = slices.pop()?.map((text) => store.delete([hash, text]))
        requests?.at(-1)?.addEventListener('success', deleteNextSlice)
      }
      deleteNextSlice()
    })
  }

  /** Returns false after a failure, since a full disk must not end a translation. */
  async #transact(scope: string, work: (store: IDBObjectStore, hash: string) => void): Promise<boolean> {
    const starting = this.#started.then(async () => {
      this.#database ??= openDatabase()
      const [database, hash] = await Promise.all([this.#database, hashOf(scope)])
      const transaction = database.transaction(STORE, 'readwrite')
      const completed = new Promise((resolve, reject) => {
        transaction.oncomplete = resolve
        transaction.onabort = () => reject(transaction.error)
      })
      work(transaction.objectStore(STORE), hash)
      return { completed }
    })
    this.#started = Promise.allSettled([starting])
    try {
      await (await starting).completed
      return true
    } catch (error) {
      console.warn('The translation cache is not available:', error)
      return false
    }
  }
}

function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open(DATABASE)
  request.onupgradeneeded = () =>
    request.result.createObjectStore(STORE, { keyPath: ['scope', 'text'] }).createIndex('savedAt', 'savedAt')
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

function deleteEach(this: IDBRequest<IDBCursorWithValue | null>) {
  this.result?.delete()
  this.result?.continue()
}

async function hashOf(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return btoa(String.fromCharCode(...new Uint8Array(digest)))
}
