import { Group, TextInput, type TextInputProps } from '@mantine/core'
import { Check, X } from 'lucide-react'
import { type FocusEvent, useRef } from 'react'
import { useText } from '../../common/texts'
import { IconButton } from '../icon-button'

interface RenameFieldProps extends TextInputProps {
  name: string
  /** Accepts an empty name. By default an empty field keeps the old name. */
  canBeEmpty?: boolean
  /** Shows buttons to save and to cancel. Leaving the field then keeps the old name. */
  hasButtons?: boolean
  /** Called with the new name, or with undefined if the old one stays. */
  onDone(name?: string): void
}

/** The field in which a row is renamed. Enter or leaving the field saves the new name, Escape keeps the old one. */
export function RenameField({ name, canBeEmpty, hasButtons, onDone, ...props }: RenameFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  const isDone = useRef(false) // Removing the field makes it lose the focus once more.
  const finish = (text?: string) => {
    if (isDone.current) return
    isDone.current = true
    const changed = text?.trim()
    const isName = changed || (changed === '' && canBeEmpty)
    onDone(isName && changed !== name ? changed : undefined)
  }
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    const hasFocus = (element: Element | null) => currentTarget.contains(element)
    // When the whole window loses the focus, the field is still the active element.
    if (hasFocus(relatedTarget as Element | null) || hasFocus(document.activeElement)) return
    finish(hasButtons ? undefined : input.current?.value)
  }
  return (
    <TextInput
      ref={input}
      size="xs"
      autoFocus
      defaultValue={name}
      onFocus={(event) => event.currentTarget.select()}
      wrapperProps={{ onBlur: leave }}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation() // The row and the page have shortcuts of their own.
        if (event.nativeEvent.isComposing) return
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault() // Otherwise Enter would also press the button that gets the focus next.
        finish(event.key === 'Enter' ? event.currentTarget.value : undefined)
      }}
      {...(hasButtons && {
        rightSectionWidth: 56,
        rightSection: (
          <EndButtons onSave={() => finish(input.current?.value)} onCancel={() => finish(undefined)} />
        ),
      })}
      {...props}
    />
  )
}

function EndButtons({ onSave, onCancel }: { onSave(): void; onCancel(): void }) {
  const t = useText()
  return (
    <Group gap={2} wrap="nowrap">
      <IconButton size="sm" label={t('sivu220', '确认')} onClick={onSave}>
        <Check size={14} />
      </IconButton>
      <IconButton size="sm" label={t('sivu17', '取消')} onClick={onCancel}>
        <X size={14} />
      </IconButton>
    </Group>
  )
}
