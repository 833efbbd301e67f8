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
}

/** A button that shows only a sign. It may open a menu or popover as their target. */
export function IconButton({ label, tooltip = 'bottom', ...props }: IconButtonProps) {
  return (
    // An open menu says more than the tooltip that would lie over it.
    <Tooltip label={label} position={tooltip} disabled={Boolean(props['aria-expanded'])}>
      <ActionIcon aria-label={label} {...props} />
    </Tooltip>
  )
}
