import { type DragEvent, useState } from 'react'
import { moveTabPage } from './tab-pages'

export type TabDragProps = ReturnType<ReturnType<typeof useTabDrag>>

/** Tabs change places by being dragged onto one another. Answers the properties that make an element such a tab. */
export function useTabDrag() {
  const [dragged, setDragged] = useState('')
  const [over, setOver] = useState('')
  const end = () => {
    setDragged('')
    setOver('')
  }
  const enter = (event: DragEvent, url: string) => {
    if (!dragged) return // a file, or something of another page
    event.preventDefault()
    setOver(url)
  }
  return (url: string) => ({
    draggable: true,
    'data-dragged': url === dragged || undefined,
    'data-over': (url === over && url !== dragged) || undefined,
    onDragStart({ dataTransfer }: DragEvent) {
      dataTransfer.effectAllowed = 'move'
      setDragged(url)
    },
    onDragEnter: (event: DragEvent) => enter(event, url),
    onDragOver: (event: DragEvent) => enter(event, url),
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver('')
    },
    onDrop(event: DragEvent) {
      if (!dragged) return
      event.preventDefault()
      moveTabPage(dragged, url)
      end()
    },
    onDragEnd: end,
  })
}
