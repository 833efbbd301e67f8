/*
 * Draws a button for each annotation colour, marks the current one, and hands the chosen pair to
 * the caller.
 */
import { Check } from 'lucide-react'
import { ANNOTATION_COLORS, type ColorPair } from '../../constants'
import { useReaderText } from '../reader-text'
import css from './color-squares.module.css'
import { type DrawingTool, shownColor } from './icons'

/**
 * `color` is compared with the stored value as text, so another notation of the same colour would
 * mark no square.
 */
interface ColorSquaresProps {
  type: DrawingTool
  color?: string
  onChoose(pair: ColorPair): void
}

/** The colours that every kind of annotation can have. */
export function ColorSquares({ type, color, onChoose }: ColorSquaresProps) {
  const name = useReaderText()
  return (
    <div className={css.squares}>
      {ANNOTATION_COLORS.map((pair) => {
        // The square shows the value with the tool's opacity, but `onChoose` gets the pair
        // unchanged.
        const [key, value] = pair
        return (
          <button
            key={value}
            type="button"
            title={name(key)}
            aria-label={name(key)}
            aria-pressed={value === color}
            className={css.square}
            style={{ background: shownColor(type, value) }}
            onClick={() => onChoose(pair)}
          >
            {value === color && <Check size={12} />}
          </button>
        )
      })}
    </div>
  )
}
