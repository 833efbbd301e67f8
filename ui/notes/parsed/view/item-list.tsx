// The items of a converted document. Only those near the view are drawn; empty space stands in for the others.
import { chunk, sumBy } from 'es-toolkit'
import {
  memo,
  type ReactNode,
  type UIEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import { drawInView, useNearness } from '../../../kit'
import { isPageNumber, type PanelItem } from '../model/parse-item'
import type { ParsedDocument } from '../parsed-document'
import { MarkdownBlock } from './markdown-block'
import css from './md-panel.module.css'

/** A group is drawn at once, within the time of a frame. */
const GROUP_ITEMS = 8
/** Greater than the distance at which groups are drawn, so that scrolling to and fro redraws nothing. */
const FAR_PX = 4000
const ESTIMATED_ITEM_PX = 40
const ESTIMATED_PX_PER_CHAR = 0.4

interface Row {
  item: PanelItem
  /** The index among all items. */
  position: number
  /** The index among the shown items. */
  shownIndex: number
  /** The number of the page that ends before this item. */
  endedPage: number | undefined
}

export const ItemList = memo(({ document, items }: { document: ParsedDocument; items: PanelItem[] }) => {
  const t = useText()
  const list = useRef<HTMLElement>(null)
  const groups = useMemo(() => chunk(toRows(items), GROUP_ITEMS), [items])
  const [start] = useState(document.readingPosition)
  useLayoutEffect(() => {
    if (!list.current) return
    if (start) list.current.querySelector(`[data-position="${start}"]`)?.scrollIntoView({ block: 'start' })
    drawInView(list.current)
  }, [start])
  const savePosition = ({ currentTarget }: UIEvent<HTMLElement>) => {
    const { top } = currentTarget.getBoundingClientRect()
    const drawn = [...currentTarget.querySelectorAll<HTMLElement>('[data-position]')]
    const first = drawn.find((row) => row.getBoundingClientRect().bottom > top + 1)
    if (first) document.readingPosition = Number(first.dataset.position)
  }
  return (
    <section
      ref={list}
      className={css.text}
      aria-label={t('sivu759', 'MD文件')}
      data-draws-near
      onScrollEnd={savePosition}
    >
      {groups.map((rows) => (
        <Group key={rows[0]?.position} rows={rows} isStart={rows.some(({ position }) => position === start)}>
          {() => rows.map((row) => <ItemRow key={row.position} row={row} document={document} />)}
        </Group>
      ))}
    </section>
  )
})

const toRows = (items: PanelItem[]): Row[] =>
  items
    .map((item, position) => ({ item, position }))
    .filter(({ item }) => !isPageNumber(item))
    .map(({ item, position }, shownIndex, shown) => {
      const pageBefore = shown[shownIndex - 1]?.item.page_idx ?? item.page_idx
      return {
        item,
        position,
        shownIndex,
        endedPage: pageBefore === item.page_idx ? undefined : pageBefore + 1,
      }
    })

/** Removes its items again when they are far away. Otherwise a change of the reading mode would redraw all of them. */
function Group({ rows, isStart, children }: { rows: Row[]; isStart: boolean; children(): ReactNode }) {
  const [room, setRoom] = useState(() => ({ round: 0, height: estimateHeight(rows) }))
  return (
    <NearContent
      key={room.round}
      height={room.height}
      isNearNow={isStart && room.round === 0}
      onFar={(height) => setRoom({ round: room.round + 1, height })}
    >
      {children}
    </NearContent>
  )
}

const estimateHeight = (rows: Row[]) =>
  sumBy(
    rows,
    ({ item }) => ESTIMATED_ITEM_PX + (item.type === 'text' ? item.text.length * ESTIMATED_PX_PER_CHAR : 0),
  )

interface NearContentProps {
  height: number
  isNearNow: boolean
  onFar(height: number): void
  children(): ReactNode
}

function NearContent({ height, isNearNow, onFar, children }: NearContentProps) {
  const place = useRef<HTMLDivElement>(null)
  const isNear = useNearness(place, isNearNow)
  useEffect(() => {
    const element = place.current
    if (!isNear || !element) return
    const observer = new IntersectionObserver(
      (entries) => {
        const { isIntersecting, boundingClientRect: box } = entries.at(-1) as IntersectionObserverEntry
        if (!isIntersecting && box.height) onFar(box.height) // A hidden panel has no height.
      },
      { root: element.parentElement, rootMargin: `${FAR_PX}px` },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [isNear, onFar])
  // The key replaces the element. Otherwise the browser would keep it as scroll anchor instead of the topmost item.
  return (
    <div key={String(isNear)} ref={place} style={isNear ? undefined : { height, overflowAnchor: 'none' }}>
      {isNear && children()}
    </div>
  )
}

function ItemRow({ row, document }: { row: Row; document: ParsedDocument }) {
  const t = useText()
  const { item, position, shownIndex, endedPage } = row
  return (
    <>
      {endedPage !== undefined && (
        <div className={cn('md-panel__page-break', css.pageBreak)}>
          {t('sivu2840', '第 {{page}} 页', { page: endedPage })}
        </div>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: as a button, its text would not be read as paragraphs */}
      <div
        className={css.item}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: Enter shows the item in the PDF
        tabIndex={0}
        data-position={position}
        data-original-index={shownIndex}
        onClick={({ target }) => {
          const isOtherUse = (target as Element).closest('a, button') || !getSelection()?.isCollapsed
          if (!isOtherUse) void document.locate(item)
        }}
        onKeyDown={({ key, target, currentTarget }) => {
          if (key === 'Enter' && target === currentTarget) void document.locate(item)
        }}
      >
        <MarkdownBlock item={item} position={position} document={document} />
      </div>
    </>
  )
}
