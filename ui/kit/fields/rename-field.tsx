import { TextInput, type TextInputProps } from '@mantine/core'
import { useRef } from 'react'

interface RenameFieldProps extends TextInputProps {
  name: string
  /** Else a field left empty keeps the old name. */
  canBeEmpty?: boolean
  /** The new name, or undefined when the user thought better of it. */
  onDone(name?: string): void
}

/** Takes a row's place while its name is changed: Enter or leaving it keeps the name, Escape the old one. */
export function RenameField({ name, canBeEmpty, onDone, ...props }: RenameFieldProps) {
  const isDone = useRef(false) // taking the field away makes it lose the focus once more
  const finish = (text?: string) => {
    if (isDone.current) return
    isDone.current = true
    const changed = text?.trim()
    const isName = changed || (changed === '' && canBeEmpty)
    onDone(isName && changed !== name ? changed : undefined)
  }
  return (
    <TextInput
      size="xs"
      autoFocus
      defaultValue={name}
      onFocus={(event) => event.currentTarget.select()}
      onBlur={(event) => finish(event.currentTarget.value)}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation() // the row and the page have keys of their own
        if (event.nativeEvent.isComposing) return
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault() // else Enter goes on to press the button that gets the focus next
        finish(event.key === 'Enter' ? event.currentTarget.value : undefined)
      }}
      {...props}
    />
  )
}
