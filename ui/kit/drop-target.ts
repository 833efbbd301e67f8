import { type DragEvent, useRef, useState } from 'react'

interface DropTargetOptions {
  /** Whether a drag with these types can be dropped here. Its content can be read only after the drop. */
  accepts(types: readonly string[]): boolean
  onDrop(data: DataTransfer, event: DragEvent<HTMLElement>): void
}

/**
 * Properties for an element on which things can be dropped, and whether something hovers over it. Of nested targets
 * only the innermost that accepts the thing gets it.
 */
export function useDropTarget({ accepts, onDrop }: DropTargetOptions) {
  const [isOver, setOver] = useState(false)
  // Entering a child comes before leaving its parent, so a plain flag would flicker.
  const depth = useRef(0)
  const isWanted = (event: DragEvent) => !event.defaultPrevented && accepts(event.dataTransfer.types)
  const leave = () => {
    depth.current = 0
    setOver(false)
  }
  const dropProps = {
    onDragEnter(event: DragEvent<HTMLElement>) {
      depth.current++
      if (!isWanted(event)) return
      event.preventDefault()
      setOver(true)
    },
    onDragOver(event: DragEvent<HTMLElement>) {
      const isOurs = isWanted(event)
      setOver(isOurs)
      if (isOurs) event.preventDefault()
    },
    onDragLeave() {
      if (--depth.current <= 0) leave()
    },
    onDrop(event: DragEvent<HTMLElement>) {
      leave()
      if (!isWanted(event)) return
      event.preventDefault()
      onDrop(event.dataTransfer, event)
    },
  }
  return { isOver, dropProps }
}
