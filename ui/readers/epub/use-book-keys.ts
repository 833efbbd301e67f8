/*
 * Handles the keys pressed in the window while a book is passed, and leaves alone those that a
 * focused field or widget needs itself.
 */
import { useEffect } from 'react'
import { isEditable } from '../../reader'
import type { OpenBook } from './open-book'

const HAS_OWN_KEYS = ['dialog', 'menu', 'listbox', 'tree', 'slider'].map((role) => `[role="${role}"]`).join()

/** Arrow keys turn the pages, and Escape clears the selection. Pass no book while its tab is hidden. */
export function useBookKeys(book: OpenBook | undefined) {
  useEffect(() => {
    if (!book) return
    const handle = (event: KeyboardEvent) => {
      const { key, target, ctrlKey, metaKey, altKey, shiftKey } = event
      if (event.defaultPrevented || ctrlKey || metaKey || altKey || shiftKey) return
      // The target can be the window or the document, which have no `closest`, hence the optional
      // call.
      if (isEditable(target) || (target as Partial<Element>).closest?.(HAS_OWN_KEYS)) return
      if (key === 'Escape') book.annotations.clearSelection()
      if (key !== 'ArrowLeft' && key !== 'ArrowRight') return
      event.preventDefault()
      // With `turnsLeftward` true, the left arrow gives true === true and so "next"; with false it
      // gives "prev". It is read at each press because a drawn chapter can change it.
      void book.view.turnPage((key === 'ArrowLeft') === book.view.turnsLeftward ? 'next' : 'prev')
    }
    window.addEventListener('keydown', handle)
    return () => window.removeEventListener('keydown', handle)
  }, [book])
}
