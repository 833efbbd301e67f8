/*
 * Draws three controls of the subtitle style: animation tiles, preset tiles and a pair of radios
 * for the anchor. They are controlled components: each shows the value it is given and keeps no
 * choice of its own, so nothing changes on screen until the parent passes a new value. The
 * animation and anchor controls report a partial style holding just the key they change, while the
 * preset tiles report an id that the receiver has to resolve to a style.
 */
import { Radio } from '@mantine/core'
import { memo } from 'react'
import {
  MEDIA_SUBTITLE_ANIMATION_OPTIONS,
  MEDIA_SUBTITLE_PRESETS,
} from '../../../../base/subtitles/style-options'
import type { MediaSubtitleStyle, SubtitleAnimation } from '../../../../base/subtitles/types'
import { type TextPair, useText } from '../../../common/texts'
import { InlineField, PanelSection, TileGroup } from './fields'
import css from './style-tab.module.css'

/**
 * The value is a single property of the style, but changes go out as a partial style, so one
 * merging handler can serve several fields.
 */
interface FieldProps<Value> {
  value: Value
  onChange(changes: Partial<MediaSubtitleStyle>): void
}

export const AnimationSection = memo(({ value, onChange }: FieldProps<SubtitleAnimation>) => {
  const t = useText()
  const title = t('sivu635', '字幕动画')
  return (
    <PanelSection title={title}>
      <TileGroup
        label={title}
        value={value}
        tiles={MEDIA_SUBTITLE_ANIMATION_OPTIONS.map(({ id, label }) => ({
          value: id,
          label: t(...(label as TextPair)),
        }))}
        onChange={(animationPreset) => onChange({ animationPreset })}
      />
    </PanelSection>
  )
})

interface PresetSectionProps {
  /** Null when the style is no preset. */
  presetId: string | null
  onChoose(id: string): void
}

/**
 * Each tile's sample is drawn from the preset's own style, so a preset added to the options gets
 * its sample without further work here.
 */
export const PresetSection = memo(({ presetId, onChoose }: PresetSectionProps) => {
  const t = useText()
  const title = t('sivu636', '样式预设')
  return (
    <PanelSection title={title}>
      <TileGroup
        label={title}
        value={presetId}
        columns={2}
        tiles={MEDIA_SUBTITLE_PRESETS.map(({ id, label, style }) => ({
          value: id,
          label: t(...(label as TextPair)),
          sign: <PresetSample style={style} />,
        }))}
        onChange={onChoose}
      />
    </PanelSection>
  )
})

/**
 * Shows the text colour, background and font of a style. Presets that differ in other properties
 * only, such as the anchor, get samples that look alike.
 */
const PresetSample = ({
  style: { textColor, backgroundColor, fontFamily },
}: {
  style: MediaSubtitleStyle
}) => (
  <i className={css.sample} style={{ color: textColor, background: backgroundColor, fontFamily }}>
    Aa
  </i>
)

/**
 * The handler compares the chosen value instead of casting it: 'top' stays 'top', and whatever
 * else arrives becomes 'bottom', so the style receives one of the two.
 */
export const AnchorField = memo(({ value, onChange }: FieldProps<MediaSubtitleStyle['anchor']>) => {
  const t = useText()
  const label = t('sivu645', '锚点')
  return (
    <InlineField label={label}>
      <Radio.Group
        aria-label={label}
        value={value}
        onChange={(anchor) => onChange({ anchor: anchor === 'top' ? 'top' : 'bottom' })}
      >
        <div className={css.radios}>
          <Radio value="top" label={t('sivu646', '顶部')} />
          <Radio value="bottom" label={t('sivu647', '底部')} />
        </div>
      </Radio.Group>
    </InlineField>
  )
})
