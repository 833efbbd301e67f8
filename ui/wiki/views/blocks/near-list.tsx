import { chunk } from 'es-toolkit'
import { type FocusEvent, type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useNearness } from '../../../kit'

/** Far from the view a group is a single empty place. */
const GROUP_SIZE = 20
/** Those at the start are drawn with the page, so that it never shows empty. */
const FIRST_DRAWN = 3

interface NearListProps<Item> {
  items: readonly Item[]
  keyOf(item: Item): string
  /** How high an item is likely to be. */
  itemHeight: number
  /** Items hold fields, which are reached with the Tab key though they are not drawn yet. */
  hasFields?: boolean
  children(item: Item, index: number): ReactNode
}

/** A list that may be very long: its items are drawn when they come near the view. */
export function NearList<Item>({ items, keyOf, itemHeight, hasFields, children }: NearListProps<Item>) {
  return chunk([...items], GROUP_SIZE).map((group, groupIndex) => {
    const start = groupIndex * GROUP_SIZE
    return (
      <NearPlace
        key={keyOf(group[0] as Item)}
        height={group.length * itemHeight}
        isNearNow={start === 0}
        isFocusable={hasFields}
      >
        {() =>
          group.map((item, index) => (
            <NearPlace
              key={keyOf(item)}
              height={itemHeight}
              isNearNow={start + index < FIRST_DRAWN}
              isFocusable={hasFields}
            >
              {() => children(item, start + index)}
            </NearPlace>
          ))
        }
      </NearPlace>
    )
  })
}

interface NearPlaceProps {
  height: number
  isNearNow: boolean
  isFocusable?: boolean
  className?: string
  children(): ReactNode
}

const FOCUSABLE = '[data-undrawn], textarea, button:not(:disabled), a[href]'

/** One place of such a list, empty until it comes near. */
export function NearPlace({ height, isNearNow, isFocusable, className, children }: NearPlaceProps) {
  const place = useRef<HTMLDivElement>(null)
  const [isFocused, setFocused] = useState(false)
  const isNear = useNearness(place, isNearNow) || isFocused
  if (isNear) {
    return (
      <div ref={place} className={className}>
        {children()}
      </div>
    )
  }

  const draw = ({ currentTarget, relatedTarget }: FocusEvent) => {
    flushSync(() => setFocused(true))
    const comesFromBelow =
      relatedTarget && currentTarget.compareDocumentPosition(relatedTarget) & Node.DOCUMENT_POSITION_FOLLOWING
    const fields = [...currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE)]
    fields.at(comesFromBelow ? -1 : 0)?.focus()
  }
  return isFocusable ? (
    // biome-ignore lint/a11y/noStaticElementInteractions: hands the focus on to the field that it draws
    // biome-ignore lint/a11y/noNoninteractiveTabindex: as above
    <div ref={place} className={className} style={{ height }} data-undrawn tabIndex={0} onFocus={draw} />
  ) : (
    <div ref={place} className={className} style={{ height }} />
  )
}
