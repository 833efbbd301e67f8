// Stores where each book was left, in the window's local storage.
import { z } from 'zod/mini'
import type { BookPackage } from '../book/book-package'
import { normalizeHref } from '../book/book-paths'
import type { ChapterTarget } from '../book/chapter'
import { spineIndexOf } from './cfi'

const storedPosition = z.object({ href: z.optional(z.string()), cfi: z.optional(z.string()) })

const keyOf = (fileId: string) => `epub-reader-${fileId}`

export function storeReadingPosition(fileId: string, { chapter, cfi }: ChapterTarget) {
  localStorage.setItem(keyOf(fileId), JSON.stringify({ href: chapter.href, cfi, timestamp: Date.now() }))
}

export function storedReadingPosition(fileId: string, book: BookPackage): ChapterTarget | undefined {
  try {
    const { href, cfi } = storedPosition.parse(JSON.parse(localStorage.getItem(keyOf(fileId)) ?? '{}'))
    return findPlace(book, cfi, href)
  } catch (error) {
    console.warn('The reading position of a book is unreadable:', error)
    return undefined
  }
}

/** Finds a stored place. If its CFI no longer leads to a chapter, returns the start of the chapter with the href. */
export function findPlace({ chapters }: BookPackage, cfi = '', href = ''): ChapterTarget | undefined {
  const index = cfi ? spineIndexOf(cfi) : undefined
  const exact = chapters.find((chapter) => chapter.index === index)
  if (exact) return { chapter: exact, cfi }
  const named = chapters.find((chapter) => chapter.href === normalizeHref(href))
  return named && { chapter: named }
}
