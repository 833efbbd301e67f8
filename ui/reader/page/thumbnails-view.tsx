/*
 * Draws all pages of a document as thumbnails and asks the reader for pictures as their frames
 * come near the visible part. Every frame is in the DOM from the start, so scrolling to a page is
 * a lookup by its `data-page` attribute. The selected pages are local state, changed by mouse and
 * keys, while the current page belongs to the reader and comes back through a layout effect. An
 * intersection observer, rebuilt when the number of pages changes, reports the frames whose
 * pictures are needed.
 */
import { observer } from 'mobx-react-lite'
import {
  type KeyboardEvent,
  type MouseEvent,
  memo,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useText } from '../../common/texts'
import type { ReaderUIProps } from '../core/reader'
import type { Thumbnail as ThumbnailRecord } from '../core/view'
import { selectionAfterPress, selectionAfterStep } from './thumbnail-selection'
import css from './thumbnails-view.module.css'

const WIDTH_PX = 116
const LARGEST_HEIGHT_PX = 232
/** Drawn before they come into sight. */
const MARGIN_PX = 200

const steps: Record<string, 1 | -1> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

/** The pages as small pictures: one leads there, several can be chosen. */
export const ThumbnailsView = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const { thumbnails, pageLabels, primaryViewStats } = reader.state
  const list = useRef<HTMLDivElement>(null)
  const current = primaryViewStats.pageIndex ?? 0
  const [selected, select] = useState([0])
  useSightOfThumbnails(list, thumbnails, reader.onRenderThumbnails)

  // The function must stay the same between renders, because the effect below depends on it. A new
  // one each time would scroll back to the current page after every render. A page without an
  // element is ignored.
  const show = useCallback((pageIndex: number) => {
    list.current?.querySelector(`[data-page="${pageIndex}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [])
  const isFilled = thumbnails.length > 0
  // Layout effects run before the passive effect that starts the observer, so the list is told to
  // scroll to the current page before any frame is observed.
  useLayoutEffect(() => {
    select((before) => (before.length > 1 ? before : [current]))
    if (isFilled) show(current)
  }, [current, isFilled, show])

  const press = (event: MouseEvent) => {
    const page = pageOf(event)
    if (page === undefined) return
    const selection = selectionAfterPress(selected, page, event)
    // Without a new selection the press ends here, and it does not navigate either.
    if (!selection) return
    select(selection)
    const isPlain = !event.button && !event.shiftKey && !event.ctrlKey && !event.metaKey
    if (isPlain) reader.onNavigate({ pageIndex: page })
  }
  const pressKey = (event: KeyboardEvent) => {
    const step = steps[event.key]
    const isAll = event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey) && !event.shiftKey
    if (step) {
      // The helper gets the number of pages along with the step, and returns both the new
      // selection and the page to bring into view.
      const next = selectionAfterStep(selected, step, thumbnails.length, event.shiftKey)
      select(next.selected)
      show(next.target)
      // Steps with Shift change the selection but leave the document on its page.
      if (!event.shiftKey) reader.onNavigate({ pageIndex: next.target })
    } else if (isAll) select(thumbnails.map(({ pageIndex }) => pageIndex))
    else if (event.key === 'Escape') {
      // Escape reduces a multiple selection to the page that the reader shows, which may lie far
      // from the last one selected.
      select([current])
      show(current)
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  const openMenu = (event: MouseEvent) => {
    // Beside the pages, the browser's own context menu stays available.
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
      onMouseDown={press}
      onContextMenu={openMenu}
      onKeyDown={pressKey}
    >
      {thumbnails.map((thumbnail, position) => (
        <Thumbnail
          key={thumbnail.pageIndex}
          thumbnail={thumbnail}
          label={pageLabels[position] ?? String(position + 1)}
          isSelected={selected.includes(thumbnail.pageIndex)}
          isCurrent={thumbnail.pageIndex === current}
        />
      ))}
    </div>
  )
})

interface ThumbnailProps {
  thumbnail: ThumbnailRecord
  label: string
  isSelected: boolean
  isCurrent: boolean
}

/** Drawn anew only when its own record changes: a book has hundreds. */
const Thumbnail = memo(({ thumbnail, label, isSelected, isCurrent }: ThumbnailProps) => {
  const { pageIndex, width, height, image } = thumbnail
  // The height follows the proportions of the page up to the limit: 600 by 800 gives 154.7 pixels,
  // and 100 by 300 gives 232 instead of 348.
  const size = { width: WIDTH_PX, height: Math.min((height * WIDTH_PX) / width, LARGEST_HEIGHT_PX) }
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the list has the focus
    <div
      className={css.page}
      role="option"
      aria-selected={isSelected}
      aria-label={label}
      data-page={pageIndex}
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
 * Any element inside a row leads to its page. The result for the first page is 0, which is falsy
 * but valid.
 */
function pageOf({ target }: MouseEvent) {
  const page = (target as Element).closest<HTMLElement>('[data-page]')?.dataset.page
  return page === undefined ? undefined : Number(page)
}

/** Asks for the pictures of those that come near. */
function useSightOfThumbnails(
  list: React.RefObject<HTMLElement | null>,
  thumbnails: ThumbnailRecord[],
  onSeen: (pageIndexes: number[]) => void,
) {
  // The ref lets the observer call the newest callback without being rebuilt when a render passes
  // another one.
  const seen = useRef(onSeen)
  seen.current = onSeen
  // Frames are looked up once per run of the effect, so a changed count is what gets added pages
  // observed.
  const count = thumbnails.length
  // biome-ignore lint/correctness/useExhaustiveDependencies: other pages, other frames
  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => {
        // Entries also report frames that have moved out of range, and these need no picture.
        const pages = entries
          .filter(({ isIntersecting }) => isIntersecting)
          .map(({ target }) => target as HTMLElement)
        // Frames 4, 5 and 6 arriving together are requested as [6, 5, 4], so the uppermost comes
        // last.
        if (pages.length) seen.current(pages.map(({ dataset }) => Number(dataset.pageIndex)).reverse())
      },
      { root: list.current?.closest('.viewWrapper'), rootMargin: `${MARGIN_PX}px`, threshold: 1 },
    )
    for (const frame of list.current?.querySelectorAll('.thumbnail') ?? []) observer.observe(frame)
    // Without this, the observer of the previous run would go on reporting, and pages would be
    // requested twice.
    return () => observer.disconnect()
  }, [list, count])
}
