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
  /** The accessible name and the text of the tooltip. */
  label: string
  tooltip?: FloatingPosition
  /**
   * For a button that removes something: the second click of a double click may be meant for what was there before the
   * button, or hit the row that follows a removed one.
   */
  ignoresDoubleClick?: boolean
}

/** A button with only an icon. It can be the target of a menu or popover. */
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
  // The tooltip is added only when it is needed: it costs more than its button, and a screen has dozens of them.
  const [hasTooltip, setHasTooltip] = useState(false)
  const { start, clear } = useTimeout(() => setHasTooltip(true), TOOLTIP_DELAY_MS)
  const click: typeof onClick = (event) => {
    clear()
    setHasTooltip(false) // The tooltip might cover what the user presses next.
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
