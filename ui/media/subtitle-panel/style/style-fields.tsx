// The fields of a subtitle style that have a row of their own. A new row is an entry in one of the lists.
import { memo } from 'react'
import type { MediaSubtitleStyle } from '../../../../base/subtitles/types'
import { type TextPair, useText } from '../../../common/texts'
import { ColorField, FontField, SliderField } from './fields'

type ColorKey = 'textColor' | 'strokeColor' | 'backgroundColor'
type NumberKey =
  'fontSize' | 'backgroundOpacity' | 'strokeWidth' | 'maxWidthPercent' | 'xPercent' | 'yPercent'

/**
 * The kind decides which control StyleRow draws, and ties each key to a value of the right type:
 * strings for fonts and colours, numbers for sliders.
 */
type StyleField =
  | { kind: 'font'; key: 'fontFamily'; label: TextPair }
  | { kind: 'color'; key: ColorKey; label: TextPair }
  | {
      kind: 'number'
      key: NumberKey
      label: TextPair
      range: [min: number, max: number]
      step?: number
      suffix?: string
      decimals?: number
    }

/**
 * This field and some of the next ones are constants because the list for the translated line uses
 * them again.
 */
const font: StyleField = { kind: 'font', key: 'fontFamily', label: ['sivu638', '字体'] }
const size: StyleField = {
  kind: 'number',
  key: 'fontSize',
  label: ['sivu639', '字号'],
  range: [12, 120],
  suffix: ' px',
}
const textColor: StyleField = { kind: 'color', key: 'textColor', label: ['sivu640', '文字颜色'] }
const strokeColor: StyleField = { kind: 'color', key: 'strokeColor', label: ['sivu641', '描边颜色'] }
const strokeWidth: StyleField = {
  kind: 'number',
  key: 'strokeWidth',
  label: ['sivu648', '描边宽度'],
  range: [0, 8],
  step: 0.5,
  suffix: ' px',
}
/**
 * The range ends at 100 and starts at 0 unless min says otherwise: the maximum width runs from 40
 * to 100.
 */
const percent = (key: NumberKey, label: TextPair, min = 0): StyleField => ({
  kind: 'number',
  key,
  label,
  range: [min, 100],
  suffix: ' %',
})

/**
 * The order of a list is the order of its rows.
 */
export const textFields: StyleField[] = [
  font,
  size,
  textColor,
  strokeColor,
  { kind: 'color', key: 'backgroundColor', label: ['sivu642', '背景颜色'] },
  {
    kind: 'number',
    key: 'backgroundOpacity',
    label: ['sivu643', '背景透明度'],
    range: [0, 1],
    step: 0.05,
    decimals: 2,
  },
]

export const placeFields: StyleField[] = [
  strokeWidth,
  percent('maxWidthPercent', ['sivu649', '最大宽度'], 40),
  percent('xPercent', ['sivu651', '水平位置']),
  percent('yPercent', ['sivu652', '垂直位置']),
]

/**
 * The keys are the same as for the main style. Which style they change depends on the style and
 * onChange given to StyleFields.
 */
export const translationFields: StyleField[] = [font, size, textColor, strokeColor, strokeWidth]

interface StyleFieldsProps {
  fields: StyleField[]
  style: MediaSubtitleStyle
  /**
   * Should stay the same function between renders, since a new one makes all rows draw again.
   */
  onChange(changes: Partial<MediaSubtitleStyle>): void
}

/**
 * The style key identifies the row, so a list may hold each key only once.
 */
export const StyleFields = ({ fields, ...props }: StyleFieldsProps) =>
  fields.map((field) => <StyleRow key={field.key} field={field} {...props} />)

interface StyleRowProps extends Omit<StyleFieldsProps, 'fields'> {
  /**
   * Not compared as a whole by the memo below, only through the value under its key. That suffices
   * as long as fields are constants.
   */
  field: StyleField
}

/** Memoised, so that only the row whose slider moves is drawn again. */
const StyleRow = memo(
  ({ field, style, onChange }: StyleRowProps) => {
    const t = useText()
    const shared = {
      label: t(...field.label),
      // Reports just the one changed property, such as { fontSize: 24 }, so the receiver has to
      // merge it into the style.
      onChange: (value: string | number) => onChange({ [field.key]: value }),
    }
    if (field.kind === 'font') return <FontField value={style[field.key]} {...shared} />
    if (field.kind === 'color') return <ColorField value={style[field.key]} {...shared} />
    // What remains in more is step, suffix and decimals, as far as the field sets them. A missing
    // step leaves SliderField's default of 1.
    const { key, kind, label, range, ...more } = field
    return <SliderField value={style[key]} min={range[0]} max={range[1]} {...more} {...shared} />
  },
  (before, now) =>
    before.style[now.field.key] === now.style[now.field.key] && before.onChange === now.onChange,
)
