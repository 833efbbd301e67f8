/*
 * Draws a row of tools for a single annotation: color, comment and tags, then the actions on its
 * text, its link and its deletion. It keeps no state and does not check authorship itself; the
 * caller decides through `mayEdit`. Color and deletion are reported through callbacks, while
 * comments and tags open in other parts of the reader, which receive the whole annotation.
 */
import { Copy, Languages, Link, MessageCircle, MessageSquareText, PenLine, Tags, Trash2 } from 'lucide-react'
import type { MouseEvent } from 'react'
import type { AnnotationChange, AnnotationRecord } from '../../../../base/pdf/types'
import { useText } from '../../../common/texts'
import type { LibraryFileRecord } from '../../../common/types'
import { copyText, ToolRule } from '../../../kit'
import type { ReaderUICallbacks } from '../../core/reader'
import { addToNote } from '../passages/add-to-note'
import { askAbout } from '../passages/ask-about'
import { copyAnnotationLink } from '../passages/copy'
import { translatePassage } from '../passages/translate-passage'
import popup from '../popups/view-popup.module.css'
import { BarButton } from '../toolbar/bar-button'
import { SelectionTool } from '../toolbar/selection-tool'

interface AnnotationMorePopupProps
  extends Pick<ReaderUICallbacks, 'onOpenTagsPopup' | 'onToggleAnnotationsView'> {
  annotation?: AnnotationRecord
  curFile: LibraryFileRecord
  /** False for annotations of other authors, which can still be commented on. */
  mayEdit?: boolean
  /**
   * Names the buttons to leave out. Passing any array, even an empty one, also removes the rule
   * after the color tool.
   */
  hideButtons?: ('comment' | 'tags')[]
  /**
   * Takes a single change, unlike `onUpdateAnnotations`, which takes a list.
   */
  onChange(change: AnnotationChange): void
  onDelete(ids: string[]): void
}

/** The tools for one annotation, shown beside it on its page. */
export function AnnotationMorePopup(props: AnnotationMorePopupProps) {
  const { annotation, curFile, mayEdit = true, hideButtons, onChange, onDelete } = props
  const t = useText()
  // Stands after the hook, so that the hook runs whether or not there is an annotation.
  if (!annotation) return null
  const { id, type, color, text } = annotation
  const openTags = (event: MouseEvent<HTMLElement>) => {
    // Keeps the click from handlers further up, which could act on it while the tags open.
    event.stopPropagation()
    event.currentTarget.focus() // Closing the tags returns the focus here. On the pages it would close this popup.
    const { left, bottom } = event.currentTarget.getBoundingClientRect()
    // A click made with Enter or Space has a `detail` of 0, a mouse click at least 1. A key has no
    // useful pointer position, so the corner of the button serves: with `left` 200 and `bottom`
    // 340 the tags open at (200, 340), but after a mouse click at (212, 331) they open there.
    const isByKey = event.detail === 0
    const point = isByKey ? { x: left, y: bottom } : { x: event.clientX, y: event.clientY }
    props.onOpenTagsPopup({ ...point, annotation })
  }
  // `setColor` passes a pair, of which only the second part is saved. With `mayEdit` false, color,
  // tags and deletion are disabled, while commenting, copying and linking still work.
  return (
    <div className={`tool-toggle ${popup.tools}`} data-tabstop="1">
      <SelectionTool
        toolType={type}
        tooltip={t('sivu843', '颜色')}
        toolColor={color}
        disabled={!mayEdit}
        setColor={([, chosen]) => onChange({ id, color: chosen })}
      />
      {!hideButtons && <ToolRule />}
      {!hideButtons?.includes('comment') && (
        <BarButton
          label={t('sivu842', '评论')}
          onClick={() => props.onToggleAnnotationsView(true, annotation)}
        >
          <MessageSquareText size={16} />
        </BarButton>
      )}
      {!hideButtons?.includes('tags') && (
        <BarButton label={t('sivu227', '标签')} disabled={!mayEdit} onClick={openTags}>
          <Tags size={16} />
        </BarButton>
      )}
      <ToolRule />
      {text && (
        <BarButton label={t('sivu20', '复制')} onClick={() => copyText(text)}>
          <Copy size={16} />
        </BarButton>
      )}
      {text && (
        <BarButton label={t('sivu125', '笔记')} onClick={() => addToNote(annotation, curFile)}>
          <PenLine size={16} />
        </BarButton>
      )}
      {text && (
        <BarButton
          label={t('sivu321', '翻译')}
          onClick={(event) => translatePassage(annotation, curFile, event)}
        >
          <Languages size={16} />
        </BarButton>
      )}
      {text && (
        <BarButton label={t('sivu777', '问答')} onClick={() => askAbout(annotation)}>
          <MessageCircle size={16} />
        </BarButton>
      )}
      <BarButton label={t('sivu158', '复制链接')} onClick={() => copyAnnotationLink(id, curFile)}>
        <Link size={16} />
      </BarButton>
      <BarButton
        ignoresDoubleClick
        label={t('sivu18', '删除')}
        disabled={!mayEdit}
        onClick={() => onDelete([id])}
      >
        <Trash2 size={16} />
      </BarButton>
    </div>
  )
}
