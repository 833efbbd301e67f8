/*
 * Renders the bar above an opened book: the contents menu at the start, the translate button at
 * the end, and the markup tools, the sidebar switch and the scale controls between them. It keeps
 * no state of its own. Tools and colours are read from and changed through `opened.annotations`,
 * while the scale comes in as a prop and changes only when the parent answers `onScale` with a new
 * one.
 */
import { clamp, round } from 'es-toolkit'
import { MessageSquareText, Minus, Plus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { IconButton, ToolRule } from '../../kit'
import { readerKinds, ScaleMenu, SelectionTool, textMarkupTypes } from '../../reader'
import { ReaderBar } from '../reader-bar'
import type { SidebarState } from './annotations/annotation-sidebar'
import { ContentsMenu } from './contents-menu'
import type { OpenBook } from './open-book'
import { TranslateButton } from './translating/translate-button'

/**
 * The limits bind the two zoom buttons only, since `ScaleMenu` gets `onScale` directly. Beyond a
 * limit, the button that leads further out is disabled.
 */
const MIN_SCALE = 0.5
const MAX_SCALE = 2
const SCALE_STEP = 0.1

interface BookToolbarProps {
  opened: OpenBook
  file: LibraryFileRecord
  sidebar: SidebarState
  scale: number
  onScale(scale: number): void
}

export const BookToolbar = observer(({ opened, file, sidebar, scale, onScale }: BookToolbarProps) => {
  const t = useText()
  const { annotations, translation } = opened
  // Rounding comes first, because 1.1 + 0.1 gives 1.2000000000000002 and such errors would add up
  // over repeated steps. A step down from 0.55 gives 0.45, which is clamped to 0.5.
  const zoomBy = (step: number) => onScale(clamp(round(scale + step, 2), MIN_SCALE, MAX_SCALE))
  return (
    <ReaderBar
      start={<ContentsMenu opened={opened} />}
      end={<TranslateButton translation={translation} file={file} />}
    >
      {textMarkupTypes.map((tool) => (
        <SelectionTool
          key={tool}
          toolType={tool}
          tooltip={t(...readerKinds[tool].tool.text)}
          selected={annotations.tool === tool}
          disabled={annotations.isReadOnly}
          toolColor={annotations.toolColors[tool]}
          selectTool={() => annotations.toggleTool(tool)}
          setColor={([, color]) => annotations.setToolColor(tool, color)}
        />
      ))}
      <ToolRule />
      <IconButton
        label={t('sivu766', '标注')}
        aria-pressed={sidebar.isOpen}
        onClick={() => sidebar.setOpen(!sidebar.isOpen)}
      >
        <MessageSquareText size={16} />
      </IconButton>
      <ToolRule />
      <IconButton
        label={t('sivu767', '缩小')}
        disabled={scale <= MIN_SCALE}
        onClick={() => zoomBy(-SCALE_STEP)}
      >
        <Minus size={16} />
      </IconButton>
      <ScaleMenu scale={scale} position="bottom" onChoose={onScale} />
      <IconButton
        label={t('sivu768', '放大')}
        disabled={scale >= MAX_SCALE}
        onClick={() => zoomBy(SCALE_STEP)}
      >
        <Plus size={16} />
      </IconButton>
    </ReaderBar>
  )
})
