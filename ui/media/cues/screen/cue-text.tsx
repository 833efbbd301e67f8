import type { MouseEvent } from 'react'

interface CueTextProps {
  className: string | undefined
  text: string
  /** What it finds is marked. */
  expression: RegExp | undefined
  /** Gets the place of the pressed character, if there is one. */
  onPress?(caret: number | undefined): void
}

/** Text that can be selected, and that a press opens for editing. The keyboard has the edit button for that. */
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

/** The number of characters of the element's text before a point of the window. */
function getTextOffsetFromPoint(element: Element, x: number, y: number): number | undefined {
  const position = document.caretPositionFromPoint(x, y)
  if (!position || !element.contains(position.offsetNode)) return undefined
  const range = document.createRange()
  range.setStart(element, 0)
  range.setEnd(position.offsetNode, position.offset)
  return range.toString().length
}
