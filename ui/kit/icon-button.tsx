import {
  ActionIcon,
  type ActionIconProps,
  type ElementProps,
  type FloatingPosition,
  Tooltip,
} from '@mantine/core'
import { useMergedRef, useTimeout } from '@mantine/hooks'
import { useRef, useState } from 'react'
import { TOOLTIP_DELAY_MS } from './theme/theme'

interface IconButtonProps extends ActionIconProps, ElementProps<'button', keyof ActionIconProps> {
  /** Its name for assistive technology, and what the tooltip says. */
  label: string
  tooltip?: FloatingPosition
  /**
   * For a button that removes something: the second half of a double click may be meant for what stood in its place, or
   * hit the row that follows a removed one.
   */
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
  // A tooltip costs more than its button, and a screen has dozens that nobody ever points at.
  const [hasTooltip, setHasTooltip] = useState(false)
  const { start, clear } = useTimeout(() => setHasTooltip(true), TOOLTIP_DELAY_MS)
  const click: typeof onClick = (event) => {
    clear()
    setHasTooltip(false) // It might lie over what the user presses next.
    if (!ignoresDoubleClick || event.detail < 2) onClick?.(event)
  }
  return (
    <>
      <ActionIcon
        ref={mergedRef}
        aria-label={label}
        onClick={click}
        onPointerEnter={({ pointerType }) => pointerType !== 'touch' && start()}
        onPointerLeave={clear}
        {...props}
      />
      {hasTooltip && (
        <Tooltip
          target={button}
          label={label}
          position={tooltip}
          defaultOpened
          // An open menu says more than the tooltip that would lie over it.
          disabled={Boolean(props['aria-expanded'])}
        />
      )}
    </>
  )
}
