import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { type RefObject, useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { customEvents, useBusEvent } from '../../../common/events'

interface Place {
  top: number
  left: number
  /**
   * The side of the text on which the menu lies. Its popovers open to the same side, so that they don't cover the text.
   */
  side: 'top' | 'bottom'
  /** False while the selection may still change. The menu is invisible then. */
  isSettled: boolean
}

const SETTLE_MS = 500 // The menu must not be in the way while the user extends the selection.
const GAP_PX = 10
const MARGIN_PX = 8

export function useTextMenuPlace(editor: Editor, card: RefObject<HTMLElement | null>) {
  const [place, setPlace] = useState<Place>()
  const close = useCallback(() => setPlace(undefined), [])
  useBusEvent(customEvents.activeTab, close) // the menu would also cover the page that is shown next

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const onSelection = () => {
      clearTimeout(timer)
      if (!isTextSelected(editor)) return close()
      setPlace({ top: 0, left: 0, side: 'top', isSettled: false })
      timer = setTimeout(() => setPlace((now) => now && { ...now, isSettled: true }), SETTLE_MS)
    }
    const onPointerDown = (event: PointerEvent) => {
      if (!card.current?.contains(event.target as Node)) close()
    }
    editor.on('selectionUpdate', onSelection)
    document.addEventListener('pointerdown', onPointerDown, true)
    return () => {
      clearTimeout(timer)
      editor.off('selectionUpdate', onSelection)
      document.removeEventListener('pointerdown', onPointerDown, true)
    }
  }, [editor, card, close])

  const isShown = place !== undefined
  useLayoutEffect(() => {
    if (!isShown) return
    const update = () => setPlace((now) => now && move(now, placeBeside(editor, card.current)))
    update()
    window.addEventListener('resize', update)
    document.addEventListener('scroll', update, true)
    return () => {
      window.removeEventListener('resize', update)
      document.removeEventListener('scroll', update, true)
    }
  })
  return { place, close }
}

/** Returns the same object when nothing has changed, so that React doesn't render again. */
const move = (now: Place, to: Omit<Place, 'isSettled'>): Place =>
  now.top === to.top && now.left === to.left && now.side === to.side ? now : { ...now, ...to }

function isTextSelected({ state, view, isEditable }: Editor): boolean {
  const { selection, doc } = state
  if (!isEditable || selection.empty || !view.hasFocus() || selection instanceof CellSelection) return false
  if (!(selection instanceof TextSelection) || selection.$from.parent.type.name === 'titleHeading')
    return false
  return doc.textBetween(selection.from, selection.to).length > 0
}

/** Places the menu above the selection or, without room there, below its first line. */
function placeBeside({ state, view }: Editor, card: HTMLElement | null): Omit<Place, 'isSettled'> {
  const { from, to } = state.selection
  const start = view.coordsAtPos(from)
  const end = view.coordsAtPos(to, -1)
  const right = end.top > start.bottom ? start.left : end.right
  const { offsetWidth: width = 0, offsetHeight: height = 0 } = card ?? {}
  const title = view.dom.firstElementChild?.getBoundingClientRect()
  const highest = start.top - height - GAP_PX
  const coversTitle = title !== undefined && highest < title.bottom && start.top > title.top
  const side = highest >= GAP_PX && !coversTitle ? 'top' : 'bottom'
  const top = side === 'top' ? highest : start.bottom + GAP_PX
  const within = (at: number, size: number, room: number) =>
    Math.round(Math.max(MARGIN_PX, Math.min(at, room - size - MARGIN_PX)))
  return {
    side,
    top: within(top, height, window.innerHeight),
    left: within((start.left + right) / 2 - width / 2, width, window.innerWidth),
  }
}
