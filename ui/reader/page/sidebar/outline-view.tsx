/*
 * Draws the outline as a flat list of its visible rows and handles clicks and keys on it. The tree
 * with its open and active marks is kept in the reader state: each action builds a changed tree,
 * sends it to `onUpdateOutline` and shows when the state comes back. The container takes the keys
 * for all rows and names the active one by its index, which also forms the row's element id. An
 * index is therefore valid only for the rows of the current render.
 */
import { Anchor } from '@mantine/core'
import { ChevronDown, ChevronRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import { LoadingLines } from '../../../kit'
import type { ReaderUIProps } from '../../core/reader'
import { activateEntry, type OutlineEntry, type OutlineRow, toggleEntry, visibleRows } from './outline-tree'
import css from './outline-view.module.css'

const INDENT_PX = 16

/** The document's own table of contents. */
export const OutlineView = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const view = useRef<HTMLDivElement>(null)
  const outline: OutlineEntry[] | null = reader.state.outline
  const rows = outline ? visibleRows(outline) : []
  // This is −1 if no entry is active or the active one lies inside a collapsed entry.
  const activeIndex = rows.findIndex(({ entry }) => entry.active)

  // Set by the arrow keys only, so that a click or a change from elsewhere doesn't scroll the
  // list. It is a ref because setting it must not cause a render.
  const hasMoved = useRef(false)
  useEffect(() => {
    if (!hasMoved.current) return
    hasMoved.current = false
    view.current?.querySelector(`[data-id="${activeIndex}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])

  // These returns have to stay below the hooks, which must run in the same order on each render.
  // Null means that the outline is still loading, an empty array that the document has none.
  if (!outline) return <LoadingLines />
  if (!outline.length) return <p className={css.empty}>{t('sivu2328', '此文档没有大纲')}</p>

  // Without `expanded`, `toggleEntry` falls back to its default and flips the entry.
  const toggle = (entry: OutlineEntry, expanded?: boolean) =>
    reader.onUpdateOutline(toggleEntry(outline, entry, expanded))
  // An entry without a location still becomes active, so the arrow keys can move past it.
  const follow = (entry: OutlineEntry) => {
    reader.onUpdateOutline(activateEntry(outline, entry))
    if (entry.location) reader.onNavigate(entry.location)
  }
  const pressKey = (event: KeyboardEvent) => {
    // Other keys give undefined, which also keeps `next` from being looked up. With no active row,
    // ArrowDown goes from −1 to row 0, while ArrowUp finds nothing at −2.
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    const active = rows[activeIndex]?.entry
    const next = step && rows[activeIndex + step]?.entry
    if (next) {
      // Has to be set before `follow`, whose update leads to the effect that reads it.
      hasMoved.current = true
      follow(next)
    } else if (event.key === 'Enter' && active?.items.length) toggle(active)
    else if (event.key === 'Enter' && active?.url) reader.onOpenLink(active.url)
    else if (event.key === 'ArrowLeft' && active?.items.length) toggle(active, false)
    else if (event.key === 'ArrowRight' && active?.items.length) toggle(active, true)
    else if (!step) return
    // Arrow up and down get here even at the first or last row, so they don't scroll the panel
    // instead. Keys that did nothing, such as Enter on an entry without children or link, have
    // returned and go on to other handlers.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <div
      ref={view}
      id="outlineView"
      className={cn('outline-view', css.outline)}
      data-tabstop="1"
      tabIndex={-1}
      role="tree"
      aria-label={t('sivu815', '大纲')}
      aria-activedescendant={activeIndex < 0 ? undefined : `outline-${activeIndex}`}
      onKeyDown={pressKey}
    >
      {rows.map((row, index) => (
        <Item
          // biome-ignore lint/suspicious/noArrayIndexKey: titles may repeat, and rows have no state
          key={index}
          {...row}
          index={index}
          toggle={toggle}
          follow={follow}
          onOpenLink={reader.onOpenLink}
        />
      ))}
    </div>
  )
})

interface ItemProps extends OutlineRow {
  index: number
  toggle(entry: OutlineEntry): void
  follow(entry: OutlineEntry): void
  onOpenLink(url: string): void
}

/**
 * Levels count from 0 here but from 1 for `aria-level`: level 2 is announced as 3 and indented by
 * 32 pixels. `aria-expanded` is left out for entries without children, which would otherwise be
 * announced as collapsed. A double click on a title follows the entry as well, because its click
 * events come first.
 */
function Item({ entry, level, index, toggle, follow, onOpenLink }: ItemProps) {
  const { title, url, items, expanded = false, active = false } = entry
  const isExpandable = items.length > 0
  const Chevron = expanded ? ChevronDown : ChevronRight
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the tree has the focus
    <div
      id={`outline-${index}`}
      data-id={index}
      role="treeitem"
      aria-level={level + 1}
      aria-selected={active}
      aria-expanded={isExpandable ? expanded : undefined}
      className={cn('item', { expandable: isExpandable, expanded, active, 'sivu-marked': active }, css.item)}
      style={{ marginLeft: level * INDENT_PX }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: arrow keys do the same */}
      <span className={css.toggle} onClick={() => isExpandable && toggle(entry)}>
        {isExpandable && <Chevron size={14} />}
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: arrow keys do the same */}
      <span
        className={css.title}
        onClick={() => follow(entry)}
        onDoubleClick={() => isExpandable && toggle(entry)}
      >
        {title}
      </span>
      {url && (
        <span className={css.link}>
          {' ['}
          <Anchor
            href={url}
            tabIndex={-1}
            onClick={(event) => {
              // Keeps the browser from loading the address in place of the reader; the callback
              // gets it instead.
              event.preventDefault()
              onOpenLink(url)
            }}
          >
            URL
          </Anchor>
          ]
        </span>
      )}
    </div>
  )
}
