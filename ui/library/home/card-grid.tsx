import { Loader } from '@mantine/core'
import { useVirtualizer } from '@tanstack/react-virtual'
import { type ComponentType, memo, useLayoutEffect, useRef, useState } from 'react'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { type DocumentActions, useDocumentActions } from '../documents'
import css from './card-grid.module.css'
import { useGrowingLimit } from './use-growing-limit'

export interface CardProps {
  file: LibraryFileRecord
  actions: DocumentActions
}

/** A kind of card. All its cards have the same height, which lets the grid mount only the visible ones. */
export interface CardForm {
  Card: ComponentType<CardProps>
  /** In pixels. The grid has fewer columns where cards would get narrower. */
  minWidth: number
  heightFor(width: number): number
}

interface CardGridProps extends CardForm {
  files: LibraryFileRecord[]
}

const MAX_COLUMNS = 4
const COLUMN_GAP_PX = 32
const ROW_GAP_PX = 28
/** The space above the first row. */
const TOP_PX = 24
/** The space at each side, in which the scroll bar lies. */
const SIDE_PX = 32
const OVERSCAN_ROWS = 3

export const CardGrid = memo(function CardGrid({ files, Card, minWidth, heightFor }: CardGridProps) {
  const t = useText()
  const actions = useDocumentActions()
  const scroller = useRef<HTMLDivElement>(null)
  const { limit, isGrowing, growNearEnd } = useGrowingLimit(scroller, files.length)
  const width = useWidth(scroller) - 2 * SIDE_PX
  const fitting = Math.floor((width + COLUMN_GAP_PX) / (minWidth + COLUMN_GAP_PX))
  const columns = Math.min(Math.max(fitting, 1), MAX_COLUMNS)
  const columnWidth = (width - (columns - 1) * COLUMN_GAP_PX) / columns
  const rowHeight = heightFor(columnWidth) + ROW_GAP_PX

  const count = Math.min(limit, files.length)
  const rows = useVirtualizer({
    count: Math.ceil(count / columns),
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    paddingStart: TOP_PX,
    overscan: OVERSCAN_ROWS,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: new heights must be measured again
  useLayoutEffect(() => rows.measure(), [rowHeight])
  const focused = useFocusAfterRemoval(scroller, files)
  const placed = rows.getVirtualItems().flatMap(({ index, start }) => {
    const first = index * columns
    return files.slice(first, Math.min(first + columns, count)).map((file, column) => ({
      file,
      index: first + column,
      place: { top: start, left: column * (columnWidth + COLUMN_GAP_PX), width: columnWidth },
    }))
  })

  return (
    <div ref={scroller} className={css.scroller} onScroll={growNearEnd}>
      <div className={css.grid} style={{ height: rows.getTotalSize() }}>
        {/* Without elements for the rows, React keeps the cards that move to another row. */}
        {placed.map(({ file, index, place }) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to what happens in the card
          <div
            key={file.fileId}
            className={css.place}
            style={place}
            data-index={index}
            onFocus={() => {
              focused.current = { index, file }
            }}
            onBlur={() => {
              focused.current = undefined
            }}
          >
            <Card file={file} actions={actions} />
          </div>
        ))}
      </div>
      {limit < files.length && (
        <div className={css.more} role="status">
          {isGrowing && (
            <>
              <Loader size="xs" /> {t('sivu139', '加载中')}
            </>
          )}
        </div>
      )}
    </div>
  )
})

/** When the card with the focus is deleted, the one that takes its place gets the focus. */
function useFocusAfterRemoval(grid: { current: HTMLElement | null }, files: LibraryFileRecord[]) {
  const focused = useRef<{ index: number; file: LibraryFileRecord }>(undefined)
  useLayoutEffect(() => {
    const { current: last } = focused
    if (!last || files.some(({ fileId }) => fileId === last.file.fileId)) return
    focused.current = undefined
    const index = Math.min(last.index, files.length - 1)
    grid.current?.querySelector<HTMLElement>(`[data-index="${index}"] button`)?.focus()
  }, [grid, files])
  return focused
}

function useWidth(element: { current: HTMLElement | null }) {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const { current } = element
    if (!current) return
    const measure = () => setWidth(current.offsetWidth)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(current)
    return () => observer.disconnect()
  }, [element])
  return width
}
