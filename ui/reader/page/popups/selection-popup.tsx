/*
 * Shows the tools for selected text and turns a press into an annotation or a chat passage.
 * Marking uses the annotation of the selection directly, while note, translation and chat go
 * through `sendPassage`, which may first wait for the text. Each action reports its mode before it
 * hands over its result. The colours live in component state and are stored when a mark is made.
 */
import { Languages, MessageCircle, PenLine } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import type { NewAnnotation, TextMarkup } from '../../../../base/pdf/types'
import { useText } from '../../../common/texts'
import { ToolRule } from '../../../kit'
import {
  ANNOTATION_COLORS,
  type ColorPair,
  SELECTION_TRANSLATE_COLOR,
  storedToolColor,
  storeToolColor,
} from '../../constants'
import type { ReaderUICallbacks, SelectionMode } from '../../core/reader'
import type { SelectionPopup as SelectionPopupParams } from '../../core/view'
import { textMarkups, textMarkupTypes } from '../../reader-kinds'
import { askAbout } from '../passages/ask-about'
import { BarButton } from '../toolbar/bar-button'
import { SelectionTool } from '../toolbar/selection-tool'
import { ViewPopup } from './view-popup'
import popup from './view-popup.module.css'

interface SelectionPopupProps {
  params: SelectionPopupParams
  /** False if the text cannot be marked but can still be translated, noted or asked about. */
  canMark?: boolean
  onAddAnnotation: ReaderUICallbacks['onAddAnnotation']
  onChangeTextSelectionAnnotationMode?(mode: SelectionMode): void
}

/** The tools for selected text. */
export function SelectionPopup(props: SelectionPopupProps) {
  const { params, canMark = true, onAddAnnotation, onChangeTextSelectionAnnotationMode } = props
  const t = useText()
  // `startColors` is passed uncalled, so the stored colours are read only on mount.
  const [colors, setColors] = useState(startColors)

  // Stores the colour as well, so that the next selection popup starts with it.
  const mark = (type: TextMarkup) => {
    const color = colors[type]
    onChangeTextSelectionAnnotationMode?.(type)
    storeToolColor(type, color)
    onAddAnnotation({ ...params.annotation, type, color })
  }
  /** Calls `take` at once, unless some of the selected pages are still being read. */
  const sendPassage = (mode: SelectionMode, take: (passage: NewAnnotation) => void) => {
    // The default applies when `getText` is missing or returns undefined; the text already in the
    // annotation is used then.
    const takeText = (text = params.annotation.text) => {
      onChangeTextSelectionAnnotationMode?.(mode)
      take({ ...params.annotation, text })
    }
    const text = params.getText?.()
    // The mode changes and the passage is sent only once the promise has resolved. Text that is
    // already there is handled within the same press.
    if (text instanceof Promise) text.then(takeText)
    else takeText(text)
  }
  // A note is added with the type `translate` too; `from` is what tells it apart from a
  // translation. It takes the current highlight colour, even when the marking tools are hidden.
  const takeNote = () =>
    sendPassage('note', (passage) =>
      onAddAnnotation({ ...passage, type: 'translate', from: 'note', color: colors.highlight }),
    )
  // `currentTarget` is read during the press, because React clears it on the event afterwards and
  // the text may arrive later.
  const translate = ({ currentTarget }: MouseEvent) =>
    sendPassage('translate', (passage) => {
      const color = SELECTION_TRANSLATE_COLOR
      // Only the pressed control is passed on in place of the whole event.
      onAddAnnotation({ ...passage, type: 'translate', from: 'translate', color, event: { currentTarget } })
    })
  return (
    <ViewPopup className="selection-popup" rect={params.rect}>
      <div className={`tool-toggle ${popup.tools}`} data-tabstop="1">
        {canMark &&
          textMarkupTypes.map((type) => (
            <SelectionTool
              key={type}
              toolType={type}
              tooltip={t(...textMarkups[type].name)}
              toolColor={colors[type]}
              setColor={([, color]) => setColors({ ...colors, [type]: color })}
              selectTool={() => mark(type)}
            />
          ))}
        {canMark && <ToolRule />}
        <BarButton label={t('sivu125', '笔记')} onClick={takeNote}>
          <PenLine size={16} />
        </BarButton>
        <BarButton label={t('sivu321', '翻译')} onClick={translate}>
          <Languages size={16} />
        </BarButton>
        <BarButton label={t('sivu777', '问答')} onClick={() => sendPassage('chat', askAbout)}>
          <MessageCircle size={16} />
        </BarButton>
      </div>
    </ViewPopup>
  )
}

/**
 * Gives each markup type the colour stored last or, if there is none, a default from
 * ANNOTATION_COLORS: the first entry for highlights and the third for underlines.
 */
const startColors = (): Record<TextMarkup, string> => {
  // A colour is a pair, and its second item is the value that annotations get. `setColor` above
  // picks the same item.
  const colorOf = (type: TextMarkup, place: number) =>
    (storedToolColor(type) ?? (ANNOTATION_COLORS[place] as ColorPair))[1]
  return { highlight: colorOf('highlight', 0), underline: colorOf('underline', 2) }
}
