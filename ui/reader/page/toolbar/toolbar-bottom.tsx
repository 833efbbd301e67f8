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

/** Zoom and pages, under the document. */
export const ToolbarBottom = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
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

/** Goes there by Enter, and when it is left with another text. */
function PageField({ page, onChange }: { page: string; onChange(page: string): void }) {
  const t = useText()
  const input = useRef<HTMLInputElement>(null)
  const asked = useRef('')
  const ask = (text: string) => {
    asked.current = text
    onChange(text)
  }
  useLayoutEffect(() => {
    const field = input.current
    const isFocused = field === document.activeElement
    const isBeingEdited = isFocused && field?.value !== asked.current
    asked.current = page
    if (!field || isBeingEdited) return
    field.value = page
    if (isFocused) field.select() // Setting the value drops the selection, and typing would then append to the label.
  }, [page])
  const leave = (field: HTMLInputElement) => {
    if (field.value !== asked.current) ask(field.value)
    else field.value = page // asked by Enter, and there is no such page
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
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && ask(currentTarget.value)}
      onBlur={({ currentTarget }) => leave(currentTarget)}
    />
  )
}
