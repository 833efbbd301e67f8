/*
 * Draws one card of the annotation list: date, author and page, then the picture, the text, the
 * comments and the tags. A click anywhere on the card selects it, unless an inner control stops
 * the event. Selection in turn reveals the button that expands a long text and the one that
 * chooses tags. The card has no menu of its own: its buttons pass the id and a point to
 * `onOpenMenu`, and the list opens the shared menu there.
 */
import { ChevronDown, ChevronUp, Ellipsis, Tag } from 'lucide-react'
import { type CSSProperties, memo, useLayoutEffect, useRef, useState } from 'react'
import type { AnnotationType, ShownAnnotation } from '../../../../base/pdf/types'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import { TagChip } from '../../../library'
import type { ReaderUICallbacks } from '../../core/reader'
import { ToolIcon } from '../toolbar/icons'
import css from './annotation.module.css'
import type { OpenedMenu } from './annotation-menu'
import { Author, dateOf } from './authorship'
import { CommentThread } from './comment-thread'

interface AnnotationProps {
  annotation: ShownAnnotation
  isSelected: boolean
  /**
   * True if the whole list or just this annotation is read-only.
   */
  readOnly: boolean
  authorName: string
  onSelect: ReaderUICallbacks['onSelectAnnotations']
  onUpdate: ReaderUICallbacks['onUpdateAnnotations']
  onOpenMenu(menu: OpenedMenu): void
}

/** One card of the list. It is drawn again only when its own record or selection changes. */
export const Annotation = memo((props: AnnotationProps) => {
  // `memo` compares every prop by identity, so the callbacks must stay the same between renders of
  // the list. A new function each time would redraw all cards.
  const { annotation, isSelected, onSelect } = props
  const { id, color } = annotation
  // Other code relies on these attributes. The list finds a card by `data-sidebar-annotation-id`
  // to scroll to it or focus its comment field, and moves between cards by the class `annotation`.
  // `aria-labelledby` points to the date in `Head`, which must keep the id `page_` plus that of
  // the annotation.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: `KeyboardManager` and `FocusManager` handle the keys
    <div
      role="option"
      tabIndex={-1}
      aria-selected={isSelected}
      aria-labelledby={`page_${id}`}
      data-sidebar-annotation-id={id}
      className={cn('annotation', isSelected && 'selected', css.card)}
      style={{ '--annotation-color': color } as CSSProperties}
      onMouseDown={(event) => event.stopPropagation()}
      onClick={(event) => onSelect([id], false, event)}
    >
      <Head {...props} />
      <Picture image={annotation.image} />
      {annotation.text && !isNoteAlone(annotation) && <Text {...props} />}
      <CommentThread {...props} />
      <Tags {...props} />
    </div>
  )
})

/** Annotations by other programs may have the note as their text, because the marked text is unknown. */
const isNoteAlone = ({ isExternal, text, comment }: ShownAnnotation) => isExternal && text === comment

function Head({ annotation, readOnly, onOpenMenu }: AnnotationProps) {
  const { id, type, color, dateCreated, pageLabel, authorName, isAuthorNameAuthoritative } = annotation
  const t = useText()
  return (
    <div className={css.head}>
      <ToolIcon type={type} color={color} size={14} />
      <span id={`page_${id}`}>{dateOf(dateCreated)}</span>
      <span className={css.end}>
        {authorName && <Author name={authorName} isCertain={isAuthorNameAuthoritative} />}
        {pageLabel && <span className="page">{t('sivu2337', '第 {{page}} 页', { page: pageLabel })}</span>}
        <button
          type="button"
          tabIndex={-1}
          aria-haspopup="menu"
          aria-label={t('sivu161', '更多')}
          className={`annotation-popover more ${css.more}`}
          disabled={readOnly}
          onClick={({ currentTarget }) => {
            // The right corner suits the menu, which opens as `bottom-end`. The click is not
            // stopped here, so it goes on to the card and selects the annotation too.
            const { right, bottom } = currentTarget.getBoundingClientRect()
            onOpenMenu({ id, x: right, y: bottom })
          }}
        >
          <Ellipsis size={14} />
        </button>
      </span>
    </div>
  )
}

/** The previous picture stays until the new one is ready. */
function Picture({ image }: { image?: string }) {
  const [last, setLast] = useState(image)
  // Setting state during a render makes React render again at once, before anything is painted.
  // The comparison ends the loop. For the images A, undefined, B the card shows A, A, B.
  if (image && image !== last) setLast(image)
  // Only embedded pictures are shown. The annotations may come from a stranger's package, and loading an address would
  // reveal that they are read.
  return last?.startsWith('data:') ? (
    <img className={`image ${css.image}`} src={last} alt="" draggable={false} />
  ) : null
}

/**
 * Typed as a full `Record`, so a new annotation type does not compile until it has an entry here.
 */
const textClasses: Record<AnnotationType, string | undefined> = {
  highlight: 'sivu-annotated',
  underline: css.underline,
  note: undefined,
  text: undefined,
  image: undefined,
  ink: undefined,
}

function Text({ annotation: { type, text }, isSelected }: AnnotationProps) {
  const t = useText()
  const block = useRef<HTMLDivElement>(null)
  const [isExpanded, expand] = useState(false)
  const [isLong, setLong] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is measured only when its card is selected or it changes
  useLayoutEffect(() => {
    const { current } = block
    // Only a selected card is measured, which spares the others the cost of layout. An expanded
    // text is skipped, so `isLong` stays true and the button to collapse it remains. The extra
    // pixel allows for rounding: with a `clientHeight` of 60, a `scrollHeight` of 61 still fits
    // and 62 counts as long.
    if (isSelected && current && !isExpanded) setLong(current.scrollHeight > current.clientHeight + 1)
  }, [isSelected, text])
  const Chevron = isExpanded ? ChevronUp : ChevronDown
  return (
    <>
      <div
        ref={block}
        className={cn(`text ${type}-text annotation-text`, isExpanded && 'expanded', css.text)}
      >
        <span className={textClasses[type]}>{text}</span>
      </div>
      {isSelected && isLong && (
        <button
          type="button"
          tabIndex={-1}
          className={css.expand}
          onClick={(event) => {
            // Without this the click would also reach the card and select it again.
            event.stopPropagation()
            expand(!isExpanded)
          }}
        >
          <Chevron size={14} />
          {isExpanded ? t('sivu85', '收起') : t('sivu136', '查看全部')}
        </button>
      )}
    </>
  )
}

function Tags({ annotation: { id, tags }, isSelected, readOnly, onOpenMenu }: AnnotationProps) {
  const t = useText()
  // Tags can be chosen only on a selected card that may be changed. Other cards show the tags they
  // have, or no row at all.
  const mayChoose = isSelected && !readOnly
  if (!tags.length && !mayChoose) return null
  return (
    <div className={`tags ${css.tags}`}>
      {tags.map((tag) => (
        <TagChip key={tag} tag={tag} />
      ))}
      {mayChoose && (
        <button
          type="button"
          tabIndex={-1}
          aria-haspopup="dialog"
          aria-label={t('sivu227', '标签')}
          className={`annotation-popover ${css.tagButton}`}
          onClick={(event) => {
            // The card is already selected whenever this button exists, so the click need not
            // reach it.
            event.stopPropagation()
            const { left, bottom } = event.currentTarget.getBoundingClientRect()
            // `choosesTags` makes the shared menu start with the tags popup.
            onOpenMenu({ id, x: left, y: bottom, choosesTags: true })
          }}
        >
          <Tag size={14} />
          {!tags.length && t('sivu227', '标签')}
        </button>
      )}
    </div>
  )
}
