/*
 * Renders a button that opens a popover with a grid of emoji. Choosing one reports it and closes
 * the popover. A single emoji can be reached with Tab, and the arrow keys move the focus on from
 * there.
 */
import { Popover, UnstyledButton } from '@mantine/core'
import { type KeyboardEvent, useId, useState } from 'react'
import { useText } from '../../common/texts'
import { emojiIcons } from './preset-form'
import css from './presets.module.css'

/**
 * Must match the number of columns in the style sheet, or up and down would land in another
 * column.
 */
const COLUMNS = 8
const steps: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
}

/** Shows the chosen emoji. A click opens the list of all others. */
export function EmojiChooser({ value, onChange }: { value: string; onChange(emoji: string): void }) {
  const t = useText()
  const id = useId()
  const [isOpen, setOpen] = useState(false)
  const choose = (emoji: string) => {
    onChange(emoji)
    setOpen(false)
  }
  return (
    <Popover opened={isOpen} onChange={setOpen} position="bottom-start" trapFocus returnFocus>
      <Popover.Target>
        <UnstyledButton
          className={css.tile}
          aria-label={`${t('sivu1139', '提示词图标')} ${value}`}
          onClick={() => setOpen(!isOpen)}
        >
          {value}
        </UnstyledButton>
      </Popover.Target>
      <Popover.Dropdown aria-labelledby={id}>
        <b id={id}>{t('sivu1140', '选择 Emoji 图标')}</b>
        <div className={css.emojis}>
          {emojiIcons.map((emoji, index) => {
            // Without a chosen emoji in the list, no button could be reached with Tab, so the
            // first one steps in.
            const isStart = emoji === value || (index === 0 && !emojiIcons.some((one) => one === value))
            return (
              <UnstyledButton
                key={emoji}
                tabIndex={isStart ? 0 : -1}
                data-autofocus={isStart || undefined}
                aria-pressed={emoji === value}
                onClick={() => choose(emoji)}
                onKeyDown={moveFocus}
              >
                {emoji}
              </UnstyledButton>
            )
          })}
        </div>
      </Popover.Dropdown>
    </Popover>
  )
}

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = steps[event.key]
  // Other keys, such as Enter and Tab, keep their normal effect.
  if (!step) return
  event.preventDefault()
  const buttons = [...(event.currentTarget.parentElement?.children ?? [])] as HTMLElement[]
  // Index 7 plus 1 is 8, the start of the next row. ArrowUp at index 3 gives -5, where no button
  // exists, so the focus stays.
  buttons[buttons.indexOf(event.currentTarget) + step]?.focus()
}
