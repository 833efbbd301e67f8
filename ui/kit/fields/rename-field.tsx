import { Group, TextInput, type TextInputProps } from '@mantine/core'
import { Check, X } from 'lucide-react'
import { type FocusEvent, useRef } from 'react'
import { useText } from '../../common/texts'
import { IconButton } from '../icon-button'

interface RenameFieldProps extends TextInputProps {
  name: string
  /** Else a field left empty keeps the old name. */
  canBeEmpty?: boolean
  /** Shows buttons for both ways out. Leaving the field then keeps the old name. */
  hasButtons?: boolean
  /** The new name, or undefined when the user thought better of it. */
  onDone(name?: string): void
}

/** Takes a row's place while its name is changed: Enter or leaving it keeps the name, Escape the old one. */
export function RenameField({ name, canBeEmpty, hasButtons, onDone, ...props }: RenameFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  const isDone = useRef(false) // taking the field away makes it lose the focus once more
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
        event.stopPropagation() // the row and the page have keys of their own
        if (event.nativeEvent.isComposing) return
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault() // else Enter goes on to press the button that gets the focus next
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
