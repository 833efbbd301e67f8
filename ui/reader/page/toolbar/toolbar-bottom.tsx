/*
 * Shows zoom and page controls that reflect the reader's state and pass presses on to it. The page
 * field is uncontrolled: the browser holds the typed text, and an effect writes the reader's page
 * into it unless the user is in the middle of typing.
 */
import { ChevronLeft, ChevronRight, Minus, Plus, RotateCcw } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import { ToolRule } from '../../../kit'
import type { ReaderUIProps } from '../../core/reader'
import { BarButton } from './bar-button'
import css from './bars.module.css'
import { ScaleMenu } from './scale-menu'

/** The bar below the document, with zoom and page number. */
export const ToolbarBottom = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  // `can` collects the remaining stats, which include the page index besides the flags for the
  // buttons. Until there are stats, the flags are missing and the buttons are disabled.
  const { pageLabel = '', pagesCount = 0, ...can } = reader.state.primaryViewStats
  return (
    <div className={cn('toolbar bottom-toolbar', css.bar, css.bottom)} data-tabstop="1">
      <BarButton
        id="zoomOut"
        tooltip="top"
        label={t('sivu767', '缩小')}
        disabled={!can.canZoomOut}
        onClick={reader.onZoomOut}
      >
        <Minus size={16} />
      </BarButton>
      <ScaleMenu position="top" scale={reader.state.scale} onChoose={reader.onZoom} />
      <BarButton
        id="zoomIn"
        tooltip="top"
        label={t('sivu768', '放大')}
        disabled={!can.canZoomIn}
        onClick={reader.onZoomIn}
      >
        <Plus size={16} />
      </BarButton>
      <BarButton
        id="zoomAuto"
        tooltip="top"
        label={t('sivu805', '重置缩放')}
        disabled={!can.canZoomReset}
        onClick={reader.onZoomReset}
      >
        <RotateCcw size={16} />
      </BarButton>
      <ToolRule />
      <BarButton
        id="previous"
        tooltip="top"
        label={t('sivu869', '上一页')}
        disabled={!can.canNavigateToPreviousPage}
        onClick={reader.onNavigateToPreviousPage}
      >
        <ChevronLeft size={16} />
      </BarButton>
      <BarButton
        id="next"
        tooltip="top"
        label={t('sivu868', '下一页')}
        disabled={!can.canNavigateToNextPage}
        onClick={reader.onNavigateToNextPage}
      >
        <ChevronRight size={16} />
      </BarButton>
      <PageField page={pageLabel || String((can.pageIndex ?? 0) + 1)} onChange={reader.onChangePageNumber} />
      {pageLabel && (
        <span id="numPages" className={css.total}>
          &nbsp;/ {pagesCount}
        </span>
      )}
    </div>
  )
})

/** Navigates to the page on Enter, and when the field is left after a change. */
function PageField({ page, onChange }: { page: string; onChange(page: string): void }) {
  const t = useText()
  const input = useRef<HTMLInputElement>(null)
  // Holds the text last requested or the page last reported. A field that differs from it contains
  // input that nobody has acted on yet.
  const requested = useRef('')
  const request = (text: string) => {
    // The text is kept as typed, before normalization, because it is later compared with the
    // field's own value.
    requested.current = text
    onChange(text.normalize('NFKC')) // Chinese and Japanese keyboards type full-width digits.
  }
  useLayoutEffect(() => {
    const field = input.current
    const isFocused = field === document.activeElement
    // This has to be worked out before the ref changes. With "5" reported and "1" typed, a scroll
    // to page 6 leaves the "1" alone. After Enter on "12", field and ref agree, so the new label
    // is written.
    const isBeingEdited = isFocused && field?.value !== requested.current
    requested.current = page
    if (!field || isBeingEdited) return
    field.value = page
    if (isFocused) field.select() // Setting the value clears the selection, and typing would then append to the label.
  }, [page])
  const leave = (field: HTMLInputElement) => {
    // Leaving an untouched field takes the second branch and changes nothing. If "999" was entered
    // and the page is still "5", the field returns to "5" without a second request.
    if (field.value !== requested.current) request(field.value)
    else field.value = page // Enter has already requested this page, which does not exist.
  }
  return (
    <input
      ref={input}
      id="pageNumber"
      className={css.page}
      aria-label={t('sivu2323', '页码')}
      tabIndex={-1}
      autoComplete="off"
      onFocus={({ currentTarget }) => currentTarget.select()}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && request(currentTarget.value)}
      onBlur={({ currentTarget }) => leave(currentTarget)}
    />
  )
}
