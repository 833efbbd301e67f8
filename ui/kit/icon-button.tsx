import {
  ActionIcon,
  type ActionIconProps,
  type ElementProps,
  type FloatingPosition,
  Tooltip,
} from '@mantine/core'
import { useMergedRef, useTimeout } from '@mantine/hooks'
import { type PointerEvent, useRef, useState } from 'react'
import { TOOLTIP_DELAY_MS } from './theme/theme'

interface IconButtonProps extends ActionIconProps, ElementProps<'button', keyof ActionIconProps> {
  /** Its name for assistive technology, and what the tooltip says. */
  label: string
  tooltip?: FloatingPosition
  /** For a button that removes its row: the second half of a double click would hit the row that takes its place. */
  ignoresDoubleClick?: boolean
}

/** A button that shows only a sign. It may open a menu or popover as their target. */
export function IconButton({
  label,
  tooltip = 'bottom',
  ignoresDoubleClick,
  onClick,
  ref,
  ...props
}: IconButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const mergedRef = useMergedRef(button, ref)
  // A tooltip costs more than its button, and a screen has dozens that nobody ever points at. Undefined: not yet.
  const [isTooltipOpen, setTooltipOpen] = useState<boolean>()
  const { start, clear } = useTimeout(() => setTooltipOpen(true), TOOLTIP_DELAY_MS)
  const enter = ({ pointerType }: PointerEvent) => {
    if (pointerType === 'touch') return
    setTooltipOpen(false)
    start()
  }
  const leave = () => {
    clear()
    if (isTooltipOpen) setTooltipOpen(false)
  }
  const click: typeof onClick = (event) => {
    if (!ignoresDoubleClick || event.detail < 2) onClick?.(event)
  }
  return (
    <>
      <ActionIcon
        ref={mergedRef}
        aria-label={label}
        onClick={click}
        onPointerEnter={enter}
        onPointerLeave={leave}
        {...props}
      />
      {isTooltipOpen !== undefined && (
        // An open menu says more than the tooltip that would lie over it.
        <Tooltip
          target={button}
          label={label}
          position={tooltip}
          opened={isTooltipOpen && !props['aria-expanded']}
        />
      )}
    </>
  )
}
