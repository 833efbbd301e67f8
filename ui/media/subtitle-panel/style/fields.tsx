// The rows of the style tab: a label on the left and its control on the right.
import { NumberInput, Popover, Radio, Select, Slider, UnstyledButton } from '@mantine/core'
import { type ReactNode, useState } from 'react'
import { MEDIA_SUBTITLE_FONT_OPTIONS } from '../../../../base/subtitles/style-options'
import { ColorPicker } from '../../../kit'
import css from './fields.module.css'

/**
 * The title is both the visible heading and the section's name for screen readers.
 */
export function PanelSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={css.section} aria-label={title}>
      <h3>{title}</h3>
      {children}
    </section>
  )
}

/**
 * The label is a plain span that isn't tied to the control, so the controls in these rows also get
 * the label as their accessible name.
 */
export const InlineField = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className={css.field}>
    <span>{label}</span>
    {children}
  </div>
)

interface SliderFieldProps {
  label: string
  value: number
  min: number
  max: number
  step?: number
  suffix?: string
  /**
   * When given, the number box also pads with zeros: 0.5 with 2 decimals reads 0.50.
   */
  decimals?: number
  onChange(value: number): void
}

/**
 * The slider and the number box edit the same value. The slider reports each move directly, while
 * the box keeps its own text until it loses the focus.
 */
export function SliderField({
  label,
  value,
  min,
  max,
  step = 1,
  suffix,
  decimals,
  onChange,
}: SliderFieldProps) {
  /** The text while the user is typing, since "1" may be the start of "18". */
  const [typed, setTyped] = useState<number | string>()
  return (
    <InlineField label={label}>
      <div className={css.amount}>
        <Slider
          thumbLabel={label}
          label={null}
          value={value}
          min={min}
          max={max}
          step={step}
          onChange={onChange}
        />
        <NumberInput
          size="xs"
          hideControls
          aria-label={label}
          value={typed ?? value}
          step={step}
          suffix={suffix}
          decimalScale={decimals}
          fixedDecimalScale={decimals !== undefined}
          onChange={(next) => {
            // Kept even if the number is too small to report, otherwise the box would jump back to
            // the old value between two digits.
            setTyped(next)
            // With a min of 12, typing "18" reports nothing at "1" and then 18. Text that isn't a
            // number becomes NaN, fails the comparison and is not reported either.
            if (Number(next) >= min) onChange(Number(next) || min)
          }}
          onBlur={() => {
            // An emptied box counts as 0 and so falls back to min. Leaving the box without having
            // typed reports nothing.
            if (typed !== undefined) onChange(Number(typed) || min)
            // From here on the box follows the value again, including moves of the slider.
            setTyped(undefined)
          }}
        />
      </div>
    </InlineField>
  )
}

interface ColorFieldProps {
  label: string
  value: string
  onChange(color: string): void
}

export function ColorField({ label, value, onChange }: ColorFieldProps) {
  // A style without a colour is shown as black. This fallback is only for display and for the
  // picker's start, and is not reported through onChange.
  const color = value || '#000000'
  return (
    <InlineField label={label}>
      <Popover position="bottom-start" trapFocus returnFocus>
        <Popover.Target>
          <UnstyledButton className={css.color} aria-label={`${label}: ${color}`}>
            <i style={{ background: color }} />
            {color.toUpperCase()}
          </UnstyledButton>
        </Popover.Target>
        <Popover.Dropdown>
          <ColorPicker color={color} onChange={onChange} />
        </Popover.Dropdown>
      </Popover>
    </InlineField>
  )
}

interface FontFieldProps {
  label: string
  value: string
  onChange(family: string): void
}

/**
 * Shows each font in its own letters. A stored font that is not in the list, from another version, is kept until the
 * user chooses another.
 */
export function FontField({ label, value, onChange }: FontFieldProps) {
  const isOffered = MEDIA_SUBTITLE_FONT_OPTIONS.some((font) => font.value === value)
  // The select needs an entry for the current value to be able to show it. The added entry has the
  // stored family as its name too, and goes away once a listed font is chosen.
  const fonts = isOffered
    ? MEDIA_SUBTITLE_FONT_OPTIONS
    : [{ name: value, value }, ...MEDIA_SUBTITLE_FONT_OPTIONS]
  return (
    <InlineField label={label}>
      <Select
        size="xs"
        aria-label={label}
        allowDeselect={false}
        data={fonts.map(({ name, value }) => ({ label: name, value }))}
        value={value}
        onChange={(family) => family && onChange(family)}
        renderOption={({ option }) => <span style={{ fontFamily: option.value }}>{option.label}</span>}
        styles={{ input: { fontFamily: value } }}
      />
    </InlineField>
  )
}

interface TileGroupProps<Value extends string> {
  label: string
  /**
   * With null no tile is marked as chosen.
   */
  value: Value | null
  /**
   * Without it all tiles share one row.
   */
  columns?: number
  /**
   * NoInfer leaves it to the value prop to set the type, so a tile with a value outside that type
   * is a compile error instead of widening it.
   */
  tiles: { value: NoInfer<Value>; label: string; sign?: ReactNode }[]
  onChange(value: NoInfer<Value>): void
}

/** A choice among a few values, shown as tiles side by side. */
export const TileGroup = <Value extends string>({
  label,
  value,
  columns,
  tiles,
  onChange,
}: TileGroupProps<Value>) => (
  <Radio.Group aria-label={label} value={value} onChange={(chosen) => onChange(chosen as Value)}>
    <div
      className={css.tiles}
      style={{ gridTemplateColumns: `repeat(${columns ?? tiles.length}, minmax(0, 1fr))` }}
    >
      {tiles.map((tile) => (
        <Radio.Card key={tile.value} value={tile.value} className={css.tile} title={tile.label}>
          {tile.sign}
          <span>{tile.label}</span>
        </Radio.Card>
      ))}
    </div>
  </Radio.Group>
)
