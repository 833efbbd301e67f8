import type { MouseEvent } from 'react'

interface CueTextProps {
  className: string | undefined
  text: string
  /** The matches that are highlighted. */
  expression: RegExp | undefined
  /** Called with the position of the clicked character, if there is one. */
  onPress?(caret: number | undefined): void
}

/** Selectable text that opens for editing on a click. Keyboard users have the edit button. */
export function CueText({ className, text, expression, onPress }: CueTextProps) {
  const press = ({ currentTarget, clientX, clientY }: MouseEvent) => {
    const hasSelected = !getSelection()?.isCollapsed
    if (!hasSelected) onPress?.(getTextOffsetFromPoint(currentTarget, clientX, clientY))
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the edit button does the same
    // biome-ignore lint/a11y/noStaticElementInteractions: the edit button does the same
    <div className={className} data-editable={Boolean(onPress)} onClick={press}>
      {expression ? highlightText(text, expression) : text}
    </div>
  )
}

function highlightText(text: string, expression: RegExp) {
  let end = 0
  const pieces = [...text.matchAll(expression)].flatMap((match) => {
    const before = text.slice(end, match.index)
    end = match.index + match[0].length
    return [before, <mark key={match.index}>{match[0]}</mark>]
  })
  return [...pieces, text.slice(end)]
}

/** Returns the number of characters in the element before a point of the window. */
function getTextOffsetFromPoint(element: Element, x: number, y: number): number | undefined {
  const position = document.caretPositionFromPoint(x, y)
  if (!position || !element.contains(position.offsetNode)) return undefined
  const range = document.createRange()
  range.setStart(element, 0)
  range.setEnd(position.offsetNode, position.offset)
  return range.toString().length
}
