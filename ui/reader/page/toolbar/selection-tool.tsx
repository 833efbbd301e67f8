import { Popover, Slider, Tooltip, UnstyledButton } from '@mantine/core'
import { ChevronDown } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import { cn } from '../../../common/class-names'
import { useText } from '../../../common/texts'
import type { ColorPair } from '../../constants'
import { ColorSquares } from './color-squares'
import { type DrawingTool, ToolIcon } from './icons'
import css from './selection-tool.module.css'

interface SelectionToolProps {
  toolType: DrawingTool
  /** The name of the tool, also shown as its tooltip. */
  tooltip: string
  /** Undefined if the tool has no colour, as the eraser. */
  toolColor?: string
  setColor?(color: ColorPair): void
  /** Called when the icon is pressed. Without it, the icon opens the colours too. */
  selectTool?(): void
  selected?: boolean
  disabled?: boolean
  size?: number
  range?: readonly [least: number, largest: number]
  setSize?(size: number): void
  onContextMenu?(event: MouseEvent): void
}

/** A tool with its colour below its icon. A small arrow opens its colours and sizes. */
export function SelectionTool(props: SelectionToolProps) {
  const { toolType, tooltip, toolColor, selectTool, selected, disabled, onContextMenu } = props
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  // A press with the pointer must not move the focus, because popups over a page close when the page gets it back.
  const [isByKey, setByKey] = useState(false)
  const toggle = (event: MouseEvent) => {
    setByKey(event.detail === 0)
    setOpen(!isOpen)
  }
  const choice = toolColor ? t('sivu843', '颜色') : t('sivu849', '大小')
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it take the focus, and the menu key
    <span
      className={css.tool}
      data-active={selected || undefined}
      data-disabled={disabled || undefined}
      onContextMenu={onContextMenu}
    >
      <Tooltip label={tooltip} disabled={isOpen}>
        <UnstyledButton
          className={css.sign}
          tabIndex={-1}
          aria-label={tooltip}
          aria-pressed={selected}
          disabled={disabled}
          onClick={selectTool ?? toggle}
        >
          <ToolIcon type={toolType} color={toolColor} />
        </UnstyledButton>
      </Tooltip>
      <Popover opened={isOpen} onChange={setOpen} position="bottom" trapFocus={isByKey} returnFocus={isByKey}>
        <Popover.Target>
          <UnstyledButton
            className={css.more}
            tabIndex={-1}
            aria-label={selectTool ? `${tooltip}: ${choice}` : choice}
            disabled={disabled}
            onClick={toggle}
          >
            <ChevronDown size={10} />
          </UnstyledButton>
        </Popover.Target>
        <Popover.Dropdown
          className={cn('annotation-popover', css.choices)}
          onMouseDown={(event) => event.preventDefault()}
        >
          <Choices {...props} close={() => setOpen(false)} />
        </Popover.Dropdown>
      </Popover>
    </span>
  )
}

function Choices({ toolType, toolColor, setColor, size, range, setSize, close }: ChoicesProps) {
  const t = useText()
  const [least, largest] = range ?? DEFAULT_RANGE
  return (
    <>
      {setSize && (
        <div className={css.size}>
          <span>{t('sivu849', '大小')}</span>
          <span>{size}</span>
          <Slider
            thumbProps={{ 'aria-label': t('sivu849', '大小') }}
            label={null}
            min={least}
            max={largest}
            value={size}
            onChange={setSize}
          />
        </div>
      )}
      {toolColor && (
        <ColorSquares
          type={toolType}
          color={toolColor}
          onChoose={(pair) => {
            setColor?.(pair)
            close()
          }}
        />
      )}
    </>
  )
}

interface ChoicesProps extends SelectionToolProps {
  close(): void
}

const DEFAULT_RANGE = [1, 10] as const
