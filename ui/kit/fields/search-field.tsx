/*
 * Draws a search box whose text is held by the caller: typing and clearing both go out through
 * `onChange`. The remaining props are spread last, so a caller's own `onKeyDown` or `rightSection`
 * replaces the one given here.
 */
import { TextInput, type TextInputProps } from '@mantine/core'
import { Search, X } from 'lucide-react'
import { useRef } from 'react'
import { useText } from '../../common/texts'
import { IconButton } from '../icon-button'

interface SearchFieldProps extends Omit<TextInputProps, 'value' | 'onChange'> {
  value: string
  onChange(value: string): void
  /** Also the accessible name, unless `aria-label` gives one. */
  placeholder: string
}

/** A search field that Escape or its button clears. */
export function SearchField({ value, onChange, placeholder, ...props }: SearchFieldProps) {
  const t = useText()
  const input = useRef<HTMLInputElement>(null)
  const clear = () => {
    onChange('')
    // The clear button vanishes with the text, and the focus would be lost with it.
    input.current?.focus()
  }
  return (
    <TextInput
      ref={input}
      role="searchbox"
      aria-label={placeholder}
      placeholder={placeholder}
      value={value}
      onChange={(event) => onChange(event.currentTarget.value)}
      onKeyDown={(event) => {
        // In an empty field Escape passes on to the elements around it; with text it is used up by
        // clearing.
        if (event.key !== 'Escape' || !value) return
        event.stopPropagation()
        clear()
      }}
      rightSection={
        value ? (
          <IconButton size="sm" label={t('sivu233', '清除筛选')} onClick={clear}>
            <X size={16} />
          </IconButton>
        ) : (
          !props.leftSection && <Search size={16} />
        )
      }
      {...props}
    />
  )
}
