import {
  ActionIcon,
  type ActionIconProps,
  type ElementProps,
  type FloatingPosition,
  Tooltip,
} from '@mantine/core'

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
  ...props
}: IconButtonProps) {
  const click: typeof onClick = (event) => {
    if (!ignoresDoubleClick || event.detail < 2) onClick?.(event)
  }
  return (
    // An open menu says more than the tooltip that would lie over it.
    <Tooltip label={label} position={tooltip} disabled={Boolean(props['aria-expanded'])}>
      <ActionIcon aria-label={label} onClick={click} {...props} />
    </Tooltip>
  )
}
