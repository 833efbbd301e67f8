import { type DragEvent, useState } from 'react'
import { moveTabPage } from './tab-pages'

/**
 * Tabs change places by being dragged onto one another. Returns which one is dragged and which one it is over, by their
 * addresses, and the properties of the element around them; a tab names its own in `data-url`.
 */
export function useTabDrag() {
  const [dragged, setDragged] = useState('')
  const [over, setOver] = useState('')
  const end = () => {
    setDragged('')
    setOver('')
  }
  const pass = (event: DragEvent) => {
    if (!dragged) return // a file, or something of another page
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
