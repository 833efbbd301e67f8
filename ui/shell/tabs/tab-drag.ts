import { type DragEvent, useState } from 'react'
import { moveTabPage } from './tab-pages'

/**
 * Lets the user reorder tabs by dragging one onto another. Returns the addresses of the dragged tab and of the one below it,
 * and the properties for the element around the tabs. Each tab names its address in `data-url`.
 */
export function useTabDrag() {
  const [dragged, setDragged] = useState('')
  const [over, setOver] = useState('')
  const end = () => {
    setDragged('')
    setOver('')
  }
  const pass = (event: DragEvent) => {
    if (!dragged) return // Something other than a tab is dragged.
    const url = urlAt(event)
    setOver(url === dragged ? '' : url)
    if (url) event.preventDefault()
  }
  const stripProps = {
    onDragStart(event: DragEvent) {
      event.dataTransfer.effectAllowed = 'move'
      setDragged(urlAt(event))
    },
    onDragEnter: pass,
    onDragOver: pass,
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver('')
    },
    onDrop(event: DragEvent) {
      if (!dragged) return
      event.preventDefault()
      moveTabPage(dragged, urlAt(event))
      end()
    },
    onDragEnd: end,
  }
  return { dragged, over, stripProps }
}

const urlAt = ({ target }: DragEvent) =>
  (target as Element).closest<HTMLElement>('[data-url]')?.dataset.url ?? ''
