/*
 * Draws a document's pages as a list of thumbnails and mounts only the rows near the visible part.
 * The virtualizer supplies these rows with their offsets, and their range decides which pictures
 * are requested from the reader. Mouse and keys change the selection held here, and a plain press
 * or step also navigates. The reader's page index then comes back through a layout effect, which
 * scrolls the list and moves a single selection along. Array positions and page indexes are used
 * interchangeably, so the two have to match.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { observer } from 'mobx-react-lite'
import {
  type KeyboardEvent,
  type MouseEvent,
  memo,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useText } from '../../../common/texts'
import type { ReaderUIProps } from '../../core/reader'
import type { Thumbnail as ThumbnailRecord } from '../../core/view'
import { selectionAfterPress, selectionAfterStep } from './thumbnail-selection'
import css from './thumbnails-view.module.css'

const WIDTH_PX = 116
const MAX_HEIGHT_PX = 232
const LABEL_HEIGHT_PX = 28
const GAP_PX = 16
/** Pages beyond the visible ones that are drawn in advance. */
const OVERSCAN_PAGES = 2

const steps: Record<string, 1 | -1> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

/**
 * The list of thumbnails. A press navigates to a page, and several pages can be selected. Only those near the visible
 * part are in the DOM.
 */
export const ThumbnailsView = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const { thumbnails, pageLabels, primaryViewStats } = reader.state
  const list = useRef<HTMLDivElement>(null)
  const current = primaryViewStats.pageIndex ?? 0
  const [selected, select] = useState([0])
  const rows = useVirtualizer({
    count: thumbnails.length,
    // An ancestor scrolls, not the list itself. The ref is still empty during the first render,
    // hence the null.
    getScrollElement: () => list.current?.closest('.viewWrapper') ?? null,
    // The estimate places rows that are not measured yet. A page of 600 by 800 gives 800 * 116 /
    // 600 = 154.7, and with 28 for the label about 182.7 pixels.
    estimateSize: (index) => heightOf(thumbnails[index]) + LABEL_HEIGHT_PX,
    gap: GAP_PX,
    paddingStart: GAP_PX,
    paddingEnd: GAP_PX,
    scrollPaddingStart: GAP_PX,
    scrollPaddingEnd: GAP_PX,
    overscan: OVERSCAN_PAGES,
  })
  const placed = rows.getVirtualItems()
  useThumbnailRequests(
    placed.map(({ index }) => index),
    reader.onRenderThumbnails,
  )

  // The records can arrive after the page index, so the effect runs again once there are rows to
  // scroll to.
  const isFilled = thumbnails.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another page scrolls the list, not its own scrolling
  useLayoutEffect(() => {
    // A single selection follows the reader: [3] becomes [7] at page index 7, while [3, 4, 5] is
    // kept.
    select((before) => (before.length > 1 ? before : [current]))
    if (isFilled) rows.scrollToIndex(current)
  }, [current, isFilled])

  const press = (event: MouseEvent) => {
    const page = pageOf(event)
    if (page === undefined) return
    const selection = selectionAfterPress(selected, page, event)
    if (!selection) return
    select(selection)
    // With another button or a modifier key, the press changes the selection and leaves the
    // document where it is.
    const isPlain = !event.button && !event.shiftKey && !event.ctrlKey && !event.metaKey
    if (isPlain) reader.onNavigate({ pageIndex: page })
  }
  const pressKey = (event: KeyboardEvent) => {
    const step = steps[event.key]
    // Lower case also accepts the "A" that Caps Lock produces.
    const isAll = event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey) && !event.shiftKey
    if (step) {
      const next = selectionAfterStep(selected, step, thumbnails.length, event.shiftKey)
      select(next.selected)
      rows.scrollToIndex(next.target)
      if (!event.shiftKey) reader.onNavigate({ pageIndex: next.target })
    } else if (isAll) select(thumbnails.map(({ pageIndex }) => pageIndex))
    else if (event.key === 'Escape') {
      select([current])
      rows.scrollToIndex(current)
    } else return
    // Keys that were not handled have returned above, so they still reach the browser and outer
    // handlers.
    event.preventDefault()
    event.stopPropagation()
  }
  const openMenu = (event: MouseEvent) => {
    if (pageOf(event) === undefined) return
    event.preventDefault()
    reader.onOpenThumbnailContextMenu({ x: event.clientX, y: event.clientY, pageIndexes: selected })
  }

  return (
    <div
      ref={list}
      id="thumbnailsView"
      className={`thumbnails-view thumbnails ${css.thumbnails}`}
      data-tabstop="1"
      tabIndex={-1}
      role="listbox"
      aria-label={t('sivu814', '缩略图')}
      aria-multiselectable
      aria-activedescendant={`thumbnail_${selected.at(-1)}`}
      style={{ height: rows.getTotalSize() }}
      onMouseDown={press}
      onContextMenu={openMenu}
      onKeyDown={pressKey}
    >
      {placed.map(({ index, start }) => (
        <Thumbnail
          key={index}
          thumbnail={thumbnails[index] as ThumbnailRecord}
          top={start}
          measure={rows.measureElement}
          label={pageLabels[index] ?? String(index + 1)}
          isSelected={selected.includes(index)}
          isCurrent={index === current}
        />
      ))}
    </div>
  )
})

interface ThumbnailProps {
  thumbnail: ThumbnailRecord
  top: number
  /**
   * The virtualizer reads `data-index` from the element to know which row it measures, so that
   * attribute must hold the row's position.
   */
  measure(element: HTMLElement | null): void
  label: string
  isSelected: boolean
  isCurrent: boolean
}

/**
 * Without `memo`, each scroll step would redraw all mounted rows. The props are compared by
 * identity, so a picture that arrives needs a new record object to show up.
 */
const Thumbnail = memo(({ thumbnail, top, measure, label, isSelected, isCurrent }: ThumbnailProps) => {
  const { pageIndex, image } = thumbnail
  // The frame and the picture share this size, so the row keeps its height when the picture
  // arrives.
  const size = { width: WIDTH_PX, height: heightOf(thumbnail) }
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the list has the focus
    <div
      ref={measure}
      className={css.page}
      style={{ top }}
      role="option"
      aria-selected={isSelected}
      aria-label={label}
      data-page={pageIndex}
      data-index={pageIndex}
    >
      <div
        id={`thumbnail_${pageIndex}`}
        data-page-index={pageIndex}
        className={`thumbnail ${isSelected ? 'selected' : ''} ${css.frame}`}
        style={size}
      >
        {image && <img src={image} alt="" draggable={false} {...size} />}
      </div>
      <span className={`label ${isCurrent ? 'sivu-marked' : ''} ${css.label}`}>{label}</span>
    </div>
  )
})

/**
 * A missing record counts as a square page, 116 pixels high. Tall pages are capped: 100 by 300
 * would give 348 and gets 232.
 */
const heightOf = ({ width, height }: Pick<ThumbnailRecord, 'width' | 'height'> = { width: 1, height: 1 }) =>
  Math.min((height * WIDTH_PX) / width, MAX_HEIGHT_PX)

/**
 * The first page gives 0, so callers have to compare with undefined and not test for a falsy
 * value.
 */
function pageOf({ target }: MouseEvent) {
  const page = (target as Element).closest<HTMLElement>('[data-page]')?.dataset.page
  return page === undefined ? undefined : Number(page)
}

/** Requests the pictures of pages that come near the visible part. */
function useThumbnailRequests(pages: number[], request: (pageIndexes: number[]) => void) {
  // The rows are consecutive, so the two ends stand for the whole range, and scrolling within it
  // requests nothing again. An empty list gives -1 for both.
  const [first = -1, last = -1] = [pages[0], pages.at(-1)]
  // biome-ignore lint/correctness/useExhaustiveDependencies: the effect depends on the range alone
  useEffect(() => {
    if (pages.length) request(pages.toReversed()) // The page that is requested last is drawn first.
  }, [first, last])
}
