/*
 * Lets the user pick an icon in a popover that a button opens. The caller owns the chosen icon,
 * and only the open state is kept here. A choice is reported first and then closes the popover.
 */
import { Popover } from '@mantine/core'
import { type ReactNode, useState } from 'react'
import { Icon } from '../../common/icon'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { SelectIcons } from './select-icons'

interface IconFieldProps {
  /**
   * An id such as `lucide:star`. A missing or empty one shows the fallback.
   */
  icon?: string
  /** Shown while no icon is chosen. */
  fallback?: ReactNode
  onChange(icon: string): void
}

/** A button with the chosen icon, which opens the picker. */
export function IconField({ icon, fallback, onChange }: IconFieldProps) {
  const t = useText()
  // Changed by the button and also by the popover itself, for instance on Escape.
  const [isOpen, setOpen] = useState(false)
  const select = (chosen: string) => {
    onChange(chosen)
    setOpen(false)
  }
  return (
    <Popover opened={isOpen} onChange={setOpen} position="bottom-end" trapFocus returnFocus>
      <Popover.Target>
        <IconButton
          size="lg"
          variant="default"
          label={t('sivu2314', '选择图标')}
          onClick={() => setOpen(!isOpen)}
        >
          {icon ? <Icon icon={icon} size={16} /> : fallback}
        </IconButton>
      </Popover.Target>
      <Popover.Dropdown p={8}>
        <SelectIcons icon={icon} onSelect={select} />
      </Popover.Dropdown>
    </Popover>
  )
}
