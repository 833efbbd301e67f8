/*
 * Keeps a list of visited addresses in memory and stores it as JSON. Adding an address again moves
 * it to the front, and adding cuts the list to its maximum length. Changes build a new array, so
 * lists returned earlier stay as they were.
 */
import { z } from 'zod/mini'

/** The addresses that were visited last, newest first. They are kept in the window's local storage. */
export class HistoryManager {
  #urlHistory: string[]

  constructor(
    private readonly maxHistoryItems = 10,
    private readonly historyKey = 'urlHistory',
  ) {
    this.#urlHistory = this.#load()
  }

  getHistory(): string[] {
    return this.#urlHistory
  }

  hasUrl(url: string): boolean {
    return this.#urlHistory.includes(url)
  }

  addUrl(url: string): string[] {
    if (!url) return this.#urlHistory
    const others = this.#urlHistory.filter((other) => other !== url)
    return this.#save([url, ...others].slice(0, this.maxHistoryItems))
  }

  removeUrl(index: number): string[] {
    return index in this.#urlHistory ? this.#save(this.#urlHistory.toSpliced(index, 1)) : this.#urlHistory
  }

  clearHistory(): string[] {
    return this.#save([])
  }

  #load(): string[] {
    try {
      const stored = JSON.parse(localStorage.getItem(this.historyKey) ?? '[]')
      // Valid JSON that is not a list of strings gives an empty list without an error.
      return z.catch(z.array(z.string()), []).parse(stored)
    } catch (error) {
      console.error('加载URL历史记录失败', error)
      return []
    }
  }

  #save(urls: string[]): string[] {
    this.#urlHistory = urls
    // A failed write is only logged, as the list in memory is already updated.
    try {
      localStorage.setItem(this.historyKey, JSON.stringify(urls))
    } catch (error) {
      console.error('保存URL历史记录失败', error)
    }
    return urls
  }
}
