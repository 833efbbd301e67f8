import { ChevronLeft, ChevronRight, MessageSquareText, PanelLeft, Search } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { annotationTypes } from '../../../../base/pdf/annotation-kinds'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import { ToolRule } from '../../../kit'
import { ANNOTATION_COLORS, storedToolColor, storeToolColor } from '../../constants'
import type { ReaderUIProps } from '../../core/reader'
import { readerKinds, type Tool } from '../../reader-kinds'
import { showsTranslation } from '../view-failure'
import { BarButton } from './bar-button'
import css from './bars.module.css'
import { ExportButton } from './export-button'
import type { DrawingTool } from './icons'
import { SelectionTool } from './selection-tool'

interface ToolEntry extends Tool {
  type: DrawingTool
  hasNoColor?: boolean
}

const tools: ToolEntry[] = [
  ...annotationTypes.map((type) => ({ type, ...readerKinds[type].tool })),
  { type: 'eraser', text: ['sivu840', '橡皮擦'], size: 10, range: [5, 30], hasNoColor: true },
]

/** The bar above the document, with the side panels, the tools and the search. */
export const Toolbar = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const { sidebarOpen, annotationsViewOpen, failure } = reader.state
  const isUnreadable = failure && !showsTranslation(reader.state)
  return (
    <div className={cn('toolbar top-bar', css.bar, css.top)} data-tabstop="1">
      <BarButton
        label={sidebarOpen ? t('sivu2303', '隐藏侧边栏') : t('sivu2302', '显示侧边栏')}
        onClick={() => reader.onToggleSidebar(!sidebarOpen)}
      >
        <PanelLeft size={16} />
      </BarButton>
      <ToolRule />
      <ScrollingTools>
        <Tools reader={reader} />
      </ScrollingTools>
      <ToolRule />
      <FindButton reader={reader} />
      <BarButton
        label={t('sivu766', '标注')}
        aria-pressed={annotationsViewOpen ?? false}
        onClick={() => reader.onToggleAnnotationsView()}
      >
        <MessageSquareText size={16} />
      </BarButton>
      <div className={`document-tools ${css.end}`}>
        {!isUnreadable && reader.documentTools}
        {reader.type === 'pdf' && <ExportButton reader={reader} />}
      </div>
    </div>
  )
})

/** Where not all tools fit, arrows for the pointer lead to the others. The keyboard scrolls to the tool with the focus. */
function ScrollingTools({ children }: { children: ReactNode }) {
  const tools = useRef<HTMLDivElement>(null)
  const scroll = (pages: number) => {
    const { current } = tools
    current?.scrollBy({ left: pages * current.clientWidth })
  }
  return (
    <div className={css.scrolling}>
      <div ref={tools} className={css.tools}>
        {children}
      </div>
      {/* biome-ignore-start lint/a11y: arrow keys move from tool to tool, and must not stop here */}
      <span className={css.arrow} onClick={() => scroll(-0.6)}>
        <ChevronLeft size={16} />
      </span>
      <span className={css.arrow} onClick={() => scroll(0.6)}>
        <ChevronRight size={16} />
      </span>
      {/* biome-ignore-end lint/a11y: see above */}
    </div>
  )
}

/** This is a component of its own, because the state of the search changes with every match. */
const FindButton = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  return (
    <BarButton
      id="find-tool-button"
      className={css.find}
      label={t('sivu1077', '搜索')}
      disabled={Boolean(reader.state.failure)}
      aria-expanded={reader.state.primaryViewFindState.popupOpen}
      onClick={() => reader.onToggleFind()}
    >
      <Search size={16} />
    </BarButton>
  )
})

/** Each tool keeps its last colour and size. For the active tool, those in the reader's state count. */
const Tools = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const [memory, setMemory] = useState(startMemory)
  const { onChangeTool } = reader
  const { tool, failure } = reader.state
  const readOnly = reader.state.readOnly || Boolean(failure)

  // The context menu also changes the tool.
  useEffect(() => {
    const { type, color, size } = tool
    if (type === 'pointer' || type === 'hand') return
    setMemory((memory) => ({
      ...memory,
      [type]: { ...memory[type], ...(color && { color }), ...(size && { size }) },
    }))
  }, [tool])

  const choose = (type: DrawingTool, change: Partial<Remembered>) => {
    const remembered = { ...memory[type], ...change }
    setMemory({ ...memory, [type]: remembered })
    if (type === tool.type) onChangeTool(change)
    else turnOn(type, remembered)
  }
  const turnOn = (type: DrawingTool, { color, size }: Remembered) => {
    onChangeTool({ type, color, size })
    storeToolColor(type, color)
  }
  const press = (type: DrawingTool) => {
    if (type === tool.type) onChangeTool({ type: 'pointer' })
    else turnOn(type, memory[type])
  }
  /** Opens the context menu, which offers black and larger sizes for ink and text. */
  const openMenu = (type: DrawingTool, event: MouseEvent) => {
    event.preventDefault()
    if (readOnly) return
    if (type !== tool.type) turnOn(type, memory[type])
    reader.onOpenColorContextMenu({ x: event.clientX, y: event.clientY })
  }

  return tools.map(({ type, text, range, hasNoColor }) => {
    const isOn = type === tool.type
    const { color, size } = { ...memory[type], ...(isOn && tool) }
    return [
      type === 'ink' && <ToolRule key="rule" />,
      <SelectionTool
        key={type}
        toolType={type}
        tooltip={t(...text)}
        selected={isOn}
        disabled={readOnly}
        selectTool={() => press(type)}
        toolColor={hasNoColor ? undefined : color}
        setColor={([, chosen]) => choose(type, { color: chosen })}
        size={size}
        range={range}
        setSize={range && ((chosen) => choose(type, { size: chosen }))}
        onContextMenu={(event) => openMenu(type, event)}
      />,
    ]
  })
})

interface Remembered {
  color: string
  size: number
}

/** Each tool starts with a colour of its own until the user chooses one. */
const startMemory = () =>
  Object.fromEntries(
    tools.map(({ type, size }, index) => {
      const [, color] = storedToolColor(type) ?? (ANNOTATION_COLORS[index] as (typeof ANNOTATION_COLORS)[0])
      return [type, { color, size }]
    }),
  ) as Record<DrawingTool, Remembered>
