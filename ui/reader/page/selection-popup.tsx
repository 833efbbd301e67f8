/*
 * Offers the actions for a piece of selected text in a popup beside it. Markup buttons turn
 * `params.annotation` into a highlight or an underline and hand it to `onAddAnnotation`; other
 * buttons copy the text, ask about it or take a note. The colours picked here live in component
 * state, start from the stored ones and are stored again when a markup is made. Markup, question
 * and note each report their mode before they act.
 */
import { Copy, MessageCircle, MessageSquareText, PenLine } from 'lucide-react'
import { useState } from 'react'
import type { TextMarkup } from '../../../base/pdf/types'
import { useText } from '../../common/texts'
import { ToolRule } from '../../kit'
import { ANNOTATION_COLORS, type ColorPair, storedToolColor, storeToolColor } from '../constants'
import type { ReaderUICallbacks, SelectionMode } from '../core/reader'
import type { SelectionPopup as SelectionPopupParams } from '../core/view'
import { askAbout } from './ask-about'
import { BarButton } from './bar-button'
import { copyText } from './copy'
import { SelectionTool } from './selection-tool'
import { ViewPopup } from './view-popup'
import popup from './view-popup.module.css'

interface SelectionPopupProps extends Partial<Pick<ReaderUICallbacks, 'onToggleAnnotationsView'>> {
  params: SelectionPopupParams
  onAddAnnotation: ReaderUICallbacks['onAddAnnotation']
  onChangeTextSelectionAnnotationMode?(mode: SelectionMode): void
}

/** What can be done with selected text. */
export function SelectionPopup(props: SelectionPopupProps) {
  const { params, onAddAnnotation, onChangeTextSelectionAnnotationMode, onToggleAnnotationsView } = props
  const t = useText()
  const [colors, setColors] = useState(startColors)

  // Storing the colour here and not in `setColor` keeps a colour that was merely picked from being
  // remembered. The annotation is copied, so `params` stays as it was. The result of
  // `onAddAnnotation` is passed on for the comment button, which needs the new annotation.
  const mark = (type: TextMarkup, select?: boolean) => {
    const color = colors[type]
    onChangeTextSelectionAnnotationMode?.(type)
    storeToolColor(type, color)
    return onAddAnnotation({ ...params.annotation, type, color }, select)
  }
  const tool = (type: TextMarkup, tooltip: string) => (
    <SelectionTool
      toolType={type}
      tooltip={tooltip}
      toolColor={colors[type]}
      setColor={([, color]) => setColors({ ...colors, [type]: color })}
      selectTool={() => mark(type)}
    />
  )
  const ask = () => {
    onChangeTextSelectionAnnotationMode?.('chat')
    askAbout(params.annotation)
  }
  // A note borrows the current highlight colour but doesn't store it, unlike `mark`.
  const takeNote = () => {
    onChangeTextSelectionAnnotationMode?.('note')
    onAddAnnotation({ ...params.annotation, type: 'translate', from: 'note', color: colors.highlight })
  }
  return (
    <ViewPopup className="selection-popup" rect={params.rect}>
      <div className={`tool-toggle ${popup.tools}`} data-tabstop="1">
        {tool('highlight', t('sivu389', '高亮'))}
        {tool('underline', t('sivu444', '下划线'))}
        <ToolRule />
        {onToggleAnnotationsView && (
          <BarButton
            label={t('sivu842', '评论')}
            onClick={() => {
              const marked = mark('highlight', true) // only a selected one can be commented
              // The list is opened only if an annotation was really added, since it is opened for
              // that one.
              if (marked) onToggleAnnotationsView(true, marked)
            }}
          >
            <MessageSquareText size={16} />
          </BarButton>
        )}
        <BarButton label={t('sivu20', '复制')} onClick={() => copyText(params.annotation.text ?? '')}>
          <Copy size={16} />
        </BarButton>
        <BarButton label={t('sivu777', '问答')} onClick={ask}>
          <MessageCircle size={16} />
        </BarButton>
        <BarButton label={t('sivu125', '笔记')} onClick={takeNote}>
          <PenLine size={16} />
        </BarButton>
      </div>
    </ViewPopup>
  )
}

/**
 * Passed to `useState` as a function, so storage is read once per mount and not on each render.
 * Without a stored pair, a highlight takes the first pair of the table and an underline the third;
 * `[1]` picks the colour out of the pair.
 */
const startColors = () => {
  const colorOf = (type: TextMarkup, place: number) =>
    (storedToolColor(type) ?? (ANNOTATION_COLORS[place] as ColorPair))[1]
  return { highlight: colorOf('highlight', 0), underline: colorOf('underline', 2) }
}
