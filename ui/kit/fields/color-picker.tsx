/*
 * Lets the user choose a colour from a palette or type it as hex, and reports both through one
 * `onChange`. A pick is reported at once, while typed text stays a local draft until the field
 * loses the focus.
 */
import { ColorPicker as Picker, TextInput } from '@mantine/core'
import { Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../common/texts'
import { IconButton } from '../icon-button'
import css from './color-picker.module.css'

const themeColors = [
  ...['#b3311f', '#c2571a', '#8a5300', '#2f6b3c', '#23679a', '#3d63d6', '#7a4fc0', '#b13c7e', '#6f6e69'],
]

/**
 * Accepts three or six digits after the sign: "#abc" and "#aabbcc" pass, "#abcd" does not.
 */
const HEX = /^#([0-9A-F]{3}){1,2}$/i

interface ColorPickerProps {
  color?: string
  onChange(color: string): void
  onClear?(): void
}

export function ColorPicker({ color = '', onChange, onClear }: ColorPickerProps) {
  const t = useText()
  const [text, setText] = useState(color)
  const choose = (color: string) => {
    // The draft takes `color` only at the first render, so a pick must be written into it as well.
    setText(color)
    onChange(color)
  }
  return (
    <div className={css.picker}>
      <Picker
        format="hex"
        value={color}
        onChange={choose}
        swatches={themeColors}
        swatchesPerRow={9}
        fullWidth
      />
      <div className={css.row}>
        <TextInput
          aria-label={t('sivu423', '颜色选择')}
          placeholder="#000000"
          value={text}
          onChange={(event) => setText(event.currentTarget.value)}
          onBlur={() => text !== color && HEX.test(text) && onChange(text)}
        />
        {onClear && (
          <IconButton
            label={t('sivu2388', '默认颜色')}
            onClick={() => {
              // An empty draft fails `HEX`, so leaving the field afterwards reports nothing.
              setText('')
              onClear()
            }}
          >
            <Undo2 size={16} />
          </IconButton>
        )}
      </div>
    </div>
  )
}
