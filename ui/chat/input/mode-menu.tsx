/*
 * Shows the current chat mode on a small button whose menu offers the agent mode and the ordinary
 * one. The component keeps no state: the mode comes in as a property, a click passes the picked
 * one to onSelect, and the button changes only when the parent hands the new mode back.
 */
import { Button, Menu } from '@mantine/core'
import { Bot, Check, ChevronDown, MessageCircle } from 'lucide-react'
import { useText } from '../../common/texts'
import type { ChatMode } from '../types'
import css from './input.module.css'

interface ModeMenuProps {
  mode: ChatMode
  disabled: boolean
  /**
   * Also called when the user picks the mode that is already set.
   */
  onSelect(mode: ChatMode): void
}

/** Chooses whether the agent works on a question, or the model answers it directly. */
export function ModeMenu({ mode, disabled, onSelect }: ModeMenuProps) {
  const t = useText()
  // Keyed by the values of ChatMode, so that the button and the menu items take name and icon from
  // the same place. A new mode needs an entry here and a place in the list of options below.
  const modes = {
    agent: { name: t('sivu88', 'Agent 模式'), icon: <Bot size={16} /> },
    service: { name: t('sivu89', '普通模式'), icon: <MessageCircle size={16} /> },
  }
  const { name, icon } = modes[mode]
  return (
    <Menu position="top-end" width={180}>
      <Menu.Target>
        <Button
          variant="subtle"
          size="compact-sm"
          className={css.mode}
          title={name}
          aria-label={name}
          leftSection={icon}
          rightSection={<ChevronDown size={12} />}
          disabled={disabled}
        >
          <span className={css.modeName}>{name}</span>
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        {(['agent', 'service'] as const).map((option) => (
          <Menu.Item
            key={option}
            leftSection={modes[option].icon}
            rightSection={option === mode && <Check size={16} />}
            aria-current={option === mode || undefined}
            onClick={() => onSelect(option)}
          >
            {modes[option].name}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}
