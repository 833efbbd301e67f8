/*
 * Draws the search field, the list of annotation cards and the one menu that the cards share. The
 * filter belongs to the parent: typing calls `onChangeFilter`, and the `_hidden` and `_score` of
 * the annotations decide what is listed and, during a search, in which order. The view itself
 * remembers only the open menu and the card whose comment field waits for the focus. Both the menu
 * and the parent, through the handle, can ask for that focus.
 */
import { Search } from 'lucide-react'
import {
  type KeyboardEvent,
  type Ref,
  useDeferredValue,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { SearchField } from '../../kit'
import type { AnnotationFilter, ReaderUICallbacks, ReaderUIHandle } from '../core/reader'
import type { ShownAnnotation } from '../core/types'
import { Annotation } from './annotation'
import { AnnotationMenu, type OpenedMenu } from './annotation-menu'
import css from './annotations-view.module.css'

interface AnnotationsViewProps
  extends Pick<ReaderUICallbacks, 'onSelectAnnotations' | 'onUpdateAnnotations'> {
  ref?: Ref<ReaderUIHandle>
  /** In the order in which they are shown. */
  annotations: ShownAnnotation[]
  selectedIDs: string[]
  filter: AnnotationFilter
  authorName: string
  readOnly: boolean
  curFile: LibraryFileRecord
  onDelete(ids: string[]): void
  onChangeFilter(filter: AnnotationFilter): void
}

/** All annotations of the document, to be found, read and commented. */
export function AnnotationsView(props: AnnotationsViewProps) {
  const { ref, annotations, selectedIDs, filter, authorName, readOnly, curFile } = props
  const { onSelectAnnotations, onUpdateAnnotations, onDelete, onChangeFilter } = props
  const t = useText()
  const list = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<OpenedMenu>()
  // Set while a comment field waits for the focus, and cleared as soon as the field has it.
  const [commentedID, setCommentedID] = useState<string>()
  // A document may have thousands: the list follows in pieces, and typing goes on meanwhile.
  const visible = useMemo(() => visibleAnnotations(annotations, filter.query), [annotations, filter.query])
  // The first render uses the empty list, so the search field appears before any card. Later
  // changes are drawn with low priority, so `shown` may lag behind `annotations`.
  const shown = useDeferredValue(visible, [])

  // The id is escaped because a quote or backslash in it would break the selector. The result is
  // empty while the card is not drawn.
  const rowOf = (id: string) =>
    list.current?.querySelector<HTMLElement>(`[data-sidebar-annotation-id="${CSS.escape(id)}"]`)
  useImperativeHandle(ref, () => ({
    sidebarScrollAnnotationIntoView: (id) => {
      // The card is looked up when the timer fires, so one drawn in the meantime is found. With
      // `nearest`, a card already in full view does not move.
      setTimeout(() => rowOf(id)?.scrollIntoView({ behavior: 'smooth', block: 'nearest' }))
    },
    sidebarEditAnnotationText: setCommentedID,
  }))
  // The card may have to be drawn first, and its field once it is selected.
  useEffect(() => {
    // Without a dependency list this runs after every render. While the field is missing, the id
    // is kept and the next render tries again.
    const field = commentedID && rowOf(commentedID)?.querySelector<HTMLElement>('.comment-input')
    if (!field) return
    field.focus()
    // Otherwise each later render would pull the focus back into this field.
    setCommentedID(undefined)
  })

  // Tests `annotations`, not `shown`, which is still empty during the first render and would make
  // the message flash. A search without matches leaves the list blank.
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
        onKeyDown={moveBetweenRows}
      >
        {isEmpty && <p className={css.empty}>{t('sivu835', '暂无标注')}</p>}
        {shown.map((annotation) => (
          <Annotation
            key={annotation.id}
            annotation={annotation}
            isSelected={selectedIDs.includes(annotation.id)}
            readOnly={readOnly || annotation.readOnly === true}
            authorName={authorName}
            onSelect={onSelectAnnotations}
            onUpdate={onUpdateAnnotations}
            onOpenMenu={setMenu}
          />
        ))}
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

/** The best matches first, else as they stand in the document. */
function visibleAnnotations(annotations: ShownAnnotation[], query: string) {
  // `filter` returns a new array, so the sort below does not reorder the array of the parent.
  const visible = annotations.filter(({ _hidden }) => !_hidden)
  // A missing score counts as 0, and equal scores keep their order because the sort is stable:
  // scores of 2, none and 5 are listed as 5, 2, none.
  return query ? visible.sort((a, b) => (b._score ?? 0) - (a._score ?? 0)) : visible
}

const steps: Record<string, 1 | -1> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

/** From the controls of a card to the card before or after. Fields keep the arrow keys for their caret. */
function moveBetweenRows(event: KeyboardEvent) {
  const target = event.target as HTMLElement
  const row = target.closest('.annotation')
  const step = steps[event.key]
  // Keys other than the arrows have no step. An arrow pressed on the card itself passes through
  // untouched; only its inner controls are handled here.
  if (!step || !row || row === target || target.matches('input, textarea')) return
  // At either end there is no sibling and the focus stays, but the key is still consumed, so it
  // does not scroll the list.
  const next = step > 0 ? row.nextElementSibling : row.previousElementSibling
  if (next instanceof HTMLElement) next.focus()
  event.preventDefault()
  event.stopPropagation()
}
