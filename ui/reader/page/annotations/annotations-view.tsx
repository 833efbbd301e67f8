/*
 * Draws the annotations as a searchable list of cards and renders only a small part of them. The
 * annotations are filtered and sorted first, then the virtualizer picks the indexes to render, and
 * each card is placed by its computed offset. A map from id to index links ids from outside, such
 * as the selection or a scroll request, to these rows. Changes to annotations and to the filter
 * leave through callbacks, while the open menu, a pending request to write a comment and the cards
 * once typed in are kept here.
 */
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { Search } from 'lucide-react'
import {
  type FocusEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { ShownAnnotation } from '../../../../base/pdf/types'
import { useText } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { SearchField } from '../../../kit'
import type { AnnotationFilter, ReaderUICallbacks, ReaderUIHandle } from '../../core/reader'
import { Annotation } from './annotation'
import { AnnotationMenu, type OpenedMenu } from './annotation-menu'
import css from './annotations-view.module.css'

interface AnnotationsViewProps
  extends Pick<ReaderUICallbacks, 'onSelectAnnotations' | 'onUpdateAnnotations'> {
  ref?: Ref<ReaderUIHandle>
  /** In the order of the document. */
  annotations: ShownAnnotation[]
  selectedIDs: string[]
  /**
   * Only `query` is read here. The other parts are passed back unchanged when the search text
   * changes.
   */
  filter: AnnotationFilter
  /** Undefined if the annotations of the document have no authors. */
  authorName?: string
  readOnly: boolean
  curFile: LibraryFileRecord
  onDelete(ids: string[]): void
  onChangeFilter(filter: AnnotationFilter): void
}

/** The estimated height of a card before it is measured. */
const CARD_HEIGHT_PX = 90
/**
 * Added on both sides: if rows 20 to 27 are visible, rows 15 to 32 are rendered.
 */
const OVERSCAN_CARDS = 5

/** The searchable list of all annotations of the document. Only cards near the visible part are in the DOM. */
export function AnnotationsView(props: AnnotationsViewProps) {
  const { ref, annotations, selectedIDs, filter, authorName, readOnly, curFile } = props
  const { onSelectAnnotations, onUpdateAnnotations, onDelete, onChangeFilter } = props
  const t = useText()
  const list = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<OpenedMenu>()
  const [commentedID, setCommentedID] = useState<string>()
  /** The cards in which the user has typed. They stay in the DOM, so that a draft is not lost. */
  const typedIn = useRef(new Set<string>())
  const shown = useMemo(() => visibleAnnotations(annotations, filter.query), [annotations, filter.query])
  // An annotation that the filter hides has no place, so requests to scroll to it or to keep its
  // card are ignored.
  const places = useMemo(() => new Map(shown.map(({ id }, index) => [id, index])), [shown])
  const cards = useVirtualizer({
    count: shown.length,
    getScrollElement: () => list.current,
    // Keyed by id, so that a measured height and the state of a card follow the annotation when a
    // search changes the order.
    getItemKey: (index) => shown[index]?.id ?? index,
    estimateSize: () => CARD_HEIGHT_PX,
    overscan: OVERSCAN_CARDS,
    rangeExtractor: (range) => {
      // A single selected card stays rendered wherever the list is scrolled. Several are not kept,
      // because selecting everything would put every card in the DOM.
      const chosen = selectedIDs.length === 1 ? selectedIDs : []
      // Ids without a place vanish in `flatMap`. Index 0 survives, because `??` replaces only null
      // and undefined.
      const kept = [...chosen, ...typedIn.current, commentedID ?? ''].flatMap((id) => places.get(id) ?? [])
      // A kept card may also lie in the visible range, and a duplicate would render it twice with
      // the same key. Rows 15 to 32 with 3 and 20 kept give 3, 15 to 32. The numeric comparison
      // matters, as the default sort would put 15 before 3.
      return [...new Set([...defaultRangeExtractor(range), ...kept])].sort((a, b) => a - b)
    },
  })

  useImperativeHandle(ref, () => ({
    sidebarScrollAnnotationIntoView: (id) => {
      const index = places.get(id)
      if (index !== undefined) setTimeout(() => cards.scrollToIndex(index, { behavior: 'smooth' }))
    },
    sidebarEditAnnotationText: setCommentedID,
  }))
  // Runs after each drawing, because the card and its field may only exist after the next ones.
  useEffect(() => {
    // The id stays set until the field is found. Meanwhile `rangeExtractor` keeps the card
    // rendered, so the field can appear once the card is selected.
    if (!commentedID) return
    const selector = `[data-sidebar-annotation-id="${CSS.escape(commentedID)}"] .comment-input`
    const field = list.current?.querySelector<HTMLElement>(selector)
    if (!field) return
    // Focusing comes before clearing the id: the focus handler of the list adds the card to
    // `typedIn`, which then keeps it rendered in place of `commentedID`.
    field.focus()
    setCommentedID(undefined)
  })

  // An empty search result or a list of only hidden annotations doesn't count as empty, because
  // the document does have annotations.
  const isEmpty = !annotations.length && !filter.query && !readOnly
  return (
    <div className={css.view}>
      <div className={css.search}>
        <SearchField
          variant="unstyled"
          data-tabstop="1"
          autoComplete="off"
          placeholder={t('sivu834', '搜索标注')}
          leftSection={<Search size={16} />}
          value={filter.query}
          onChange={(query) => onChangeFilter({ ...filter, query })}
        />
      </div>
      <div
        ref={list}
        id="annotations"
        role="listbox"
        aria-label={t('sivu766', '标注')}
        aria-multiselectable
        className={`annotations-view annotations ${css.list}`}
        data-tabstop={shown.length ? 1 : undefined}
        onKeyDown={moveBetweenCards}
        onFocus={({ target }: FocusEvent<HTMLElement>) => {
          // Focus events bubble in React, so one handler serves all cards. A card counts as typed
          // in from the first focus of its text field, and its id stays in the set as long as the
          // list is mounted.
          const card = target.closest<HTMLElement>('.annotation')
          if (card && target.matches('textarea')) typedIn.current.add(card.dataset.sidebarAnnotationId ?? '')
        }}
      >
        {isEmpty && <p className={css.empty}>{t('sivu835', '暂无标注')}</p>}
        <div role="presentation" className={css.cards} style={{ height: cards.getTotalSize() }}>
          {cards.getVirtualItems().map(({ index, key, start }) => {
            const annotation = shown[index] as ShownAnnotation
            return (
              <div
                key={key}
                ref={cards.measureElement}
                role="presentation"
                data-index={index}
                className={css.card}
                style={{ top: start }}
              >
                <Annotation
                  annotation={annotation}
                  isSelected={selectedIDs.includes(annotation.id)}
                  readOnly={readOnly || annotation.readOnly === true}
                  authorName={authorName ?? ''}
                  onSelect={onSelectAnnotations}
                  onUpdate={onUpdateAnnotations}
                  onOpenMenu={setMenu}
                />
              </div>
            )
          })}
        </div>
      </div>
      {menu && (
        <AnnotationMenu
          menu={menu}
          annotation={annotations.find(({ id }) => id === menu.id)}
          authorName={authorName}
          curFile={curFile}
          onUpdate={onUpdateAnnotations}
          onDelete={onDelete}
          onComment={() => setCommentedID(menu.id)}
          onClose={() => setMenu(undefined)}
        />
      )}
    </div>
  )
}

/** Sorts a search by the quality of the matches. Without one, the page order stays. */
function visibleAnnotations(annotations: ShownAnnotation[], query: string) {
  // `filter` returns a new array, so the sort below leaves the array of the caller in its order.
  const visible = annotations.filter(({ _hidden }) => !_hidden)
  // A missing score counts as 0, and equal scores keep the document order. Scores of 0.2, none and
  // 0.9 give the third, the first and the second annotation.
  return query ? visible.sort((a, b) => (b._score ?? 0) - (a._score ?? 0)) : visible
}

const steps: Record<string, 1 | -1> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

/** Moves the focus from a control in a card to the previous or next card. Text fields keep the arrow keys. */
function moveBetweenCards(event: KeyboardEvent<HTMLElement>) {
  const target = event.target as HTMLElement
  const card = target.closest('.annotation')
  const step = steps[event.key]
  // If the card itself has the focus, the key is left to other handlers.
  if (!step || !card || card === target || target.matches('input, textarea')) return
  // The index is on the wrapper around the card. Where the neighbour isn't rendered, as before the
  // first card, the focus stays, but the key is still consumed.
  const index = Number(card.parentElement?.dataset.index) + step
  event.currentTarget.querySelector<HTMLElement>(`[data-index="${index}"] > .annotation`)?.focus()
  event.preventDefault()
  event.stopPropagation()
}
