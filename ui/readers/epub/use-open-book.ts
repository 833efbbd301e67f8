/*
 * Ties an open book to the life of its stage element and reports how far the opening has come. The
 * first place is handled by `start`, and later changes of the route's state by `show`.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useLocation } from 'react-router'
import { useStores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { OpenBook, type OpenedFor } from './open-book'
import type { Appearance } from './view/chapter-style'

/** Opens the book in `stage` until the component unmounts, and navigates to the place given in the route's state. */
export function useOpenBook(file: LibraryFileRecord, stage: HTMLElement | null, appearance: Appearance) {
  const stores = useStores()
  const openedFor = useLocation().state as OpenedFor | null
  const [opened, setOpened] = useState<OpenBook>()
  const [status, setStatus] = useState<'loading' | 'shown' | 'failed'>('loading')

  // As an effect event this reads the latest file and appearance, yet a change of them does not
  // open the book anew.
  const open = useEffectEvent((stage: HTMLElement) => OpenBook.open({ file, stores, stage, appearance }))
  const start = useEffectEvent((book: OpenBook) => book.start(openedFor ?? {}))
  useEffect(() => {
    if (!stage) return
    let book: OpenBook | undefined
    let isClosed = false
    const load = async () => {
      book = await open(stage)
      // If the cleanup ran during the opening, `book` was still undefined there, so the book has
      // to be disposed of here.
      if (isClosed) return book.dispose()
      setOpened(book)
      await start(book)
      // A failed navigation in the view is logged and does not reject, so only the absence of
      // drawn chapters reveals it.
      setStatus(book.view.drawnChapters.length ? 'shown' : 'failed')
    }
    load().catch((error) => {
      console.error('The book could not be opened:', error)
      setStatus('failed')
    })
    return () => {
      isClosed = true
      book?.dispose()
    }
  }, [stage])

  // On mount `opened` is still undefined and this does nothing.
  const show = useEffectEvent((request: OpenedFor) => void opened?.show(request))
  useEffect(() => {
    if (openedFor) show(openedFor)
  }, [openedFor])

  return { opened, status }
}
