import { chunk } from 'es-toolkit'
import { type FocusEvent, type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useNearness } from '../../../kit'

/** A group of this many items is a single empty element while it is far from the view. */
const GROUP_SIZE = 20
/** The first items are always rendered, so that the page never looks empty. */
const FIRST_DRAWN = 3

interface NearListProps<Item> {
  items: readonly Item[]
  keyOf(item: Item): string
  /** The estimated height of an item. */
  itemHeight: number
  /** Whether items contain fields, which the Tab key must reach even before they are rendered. */
  hasFields?: boolean
  children(item: Item, index: number): ReactNode
}

/** A list that may be very long. Items are rendered when they come near the view. */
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

/** A placeholder that renders its children when it comes near the view. */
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
