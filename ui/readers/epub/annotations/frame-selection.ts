// Handles the pointer and text selection in a drawn chapter.
import { isReplaced } from '../translating/chapter-translation'
import type { DrawnChapter } from '../view/book-view'
import { cfiOf } from '../view/cfi'
import type { Passage } from './book-annotation'
import { boxesOfPieces, isInside, originalPieces, textOfPieces, textPieces } from './text-pieces'

/** In the window's coordinates. */
export interface WindowPoint {
  x: number
  y: number
}

export interface TextSelection {
  passage: Passage
  /** False in a translation, which cannot be marked, because its text changes with the next translation. */
  isOriginal: boolean
}

interface SelectionListeners {
  /** Called for a press outside the selected text. */
  onPress(): void
  onSelect(selection: TextSelection, at: WindowPoint): void
  /** Called for a release after which no text is selected. */
  onClick(event: MouseEvent, at: WindowPoint): void
}

/** Adds the listeners, which are removed together with the chapter's document. */
export function attachFramePointerHandlers(drawn: DrawnChapter, listeners: SelectionListeners) {
  const { content, element } = drawn
  const toWindow = (x: number, y: number) => {
    const { left, top } = element.getBoundingClientRect()
    return { x: left + x, y: top + y }
  }

  content.addEventListener('mousedown', (event) => {
    if (event.button !== 0) return
    const range = selectedRange(content)
    const isPlain = event.detail === 1 && !event.shiftKey
    const isPressInSelection =
      isPlain && range !== undefined && isInside(event, boxesOfPieces(textPieces(range)))
    if (isPressInSelection) event.preventDefault()
    else listeners.onPress()
  })
  content.addEventListener('mouseup', (event) => {
    if (event.button !== 0) return
    const selection = readSelection(drawn)
    const at = toWindow(event.clientX, event.clientY)
    if (selection) listeners.onSelect(selection, at)
    else listeners.onClick(event, at)
  })

  const offerAtEnd = () => {
    const selection = readSelection(drawn)
    const last = [...(selectedRange(content)?.getClientRects() ?? [])].at(-1)
    if (selection && last) listeners.onSelect(selection, toWindow(last.right, last.bottom))
  }
  content.addEventListener('touchend', offerAtEnd)
  content.addEventListener('keyup', ({ key }) => {
    if (key === 'Shift') offerAtEnd()
  })
}

function selectedRange(content: Document): Range | undefined {
  const selection = content.getSelection()
  return selection?.rangeCount && !selection.isCollapsed ? selection.getRangeAt(0) : undefined
}

/** Returns the selected text. If the selection covers both texts of a bilingual chapter, returns the original part. */
function readSelection({ content, chapter }: DrawnChapter): TextSelection | undefined {
  const selected = selectedRange(content)
  if (!selected) return undefined
  const original = isReplaced(content) ? [] : originalPieces(selected)
  const isOriginal = textOfPieces(original) !== ''
  const pieces = isOriginal ? original : textPieces(selected)
  const words = pieces.filter((piece) => piece.toString().trim())
  const [first, last] = [words[0], words.at(-1)]
  if (!first || !last) return undefined

  const range = first.cloneRange()
  range.setEnd(last.endContainer, last.endOffset)
  const passage = {
    text: textOfPieces(pieces),
    cfiRange: cfiOf(range, chapter.section.cfiBase),
    chapter: chapter.href,
    rangeRect: range.getBoundingClientRect().toJSON(),
  }
  return { passage, isOriginal }
}
