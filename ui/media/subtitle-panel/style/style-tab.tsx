import { Radio } from '@mantine/core'
import { isEqual } from 'es-toolkit'
import { observer } from 'mobx-react-lite'
import {
  MEDIA_SUBTITLE_ANIMATION_OPTIONS,
  MEDIA_SUBTITLE_PRESETS,
} from '../../../../base/subtitles/style-options'
import { type TextPair, useText } from '../../../common/texts'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import { InlineField, PanelSection, TileGroup } from './fields'
import { placeFields, StyleFields, textFields, translationFields } from './style-fields'
import css from './style-tab.module.css'
import { useStyleChanges } from './use-style-changes'

/** How the subtitles look. Every change shows over the picture at once and is stored by itself. */
export const StyleTab = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const { subtitleStyle: main, translationSubtitleStyle: translation } = session.styles
  const { changeMain, changeTranslation, choosePreset } = useStyleChanges(session)
  const preset = MEDIA_SUBTITLE_PRESETS.find(({ style }) => isEqual({ ...main, ...style }, main))
  return (
    <div className={css.sections}>
      <PanelSection title={t('sivu635', '字幕动画')}>
        <TileGroup
          label={t('sivu635', '字幕动画')}
          value={main.animationPreset}
          tiles={MEDIA_SUBTITLE_ANIMATION_OPTIONS.map(({ id, label }) => ({
            value: id,
            label: t(...(label as TextPair)),
          }))}
          onChange={(animationPreset) => changeMain({ animationPreset })}
        />
      </PanelSection>
      <PanelSection title={t('sivu636', '样式预设')}>
        <TileGroup
          label={t('sivu636', '样式预设')}
          value={preset?.id ?? null}
          columns={2}
          tiles={MEDIA_SUBTITLE_PRESETS.map(({ id, label, style }) => ({
            value: id,
            label: t(...(label as TextPair)),
            sign: (
              <i
                className={css.sample}
                style={{
                  color: style.textColor,
                  background: style.backgroundColor,
                  fontFamily: style.fontFamily,
                }}
              >
                Aa
              </i>
            ),
          }))}
          onChange={choosePreset}
        />
      </PanelSection>
      <PanelSection title={t('sivu637', '文字与颜色')}>
        <StyleFields fields={textFields} style={main} onChange={changeMain} />
      </PanelSection>
      <PanelSection title={t('sivu644', '位置与描边')}>
        <InlineField label={t('sivu645', '锚点')}>
          <Radio.Group
            aria-label={t('sivu645', '锚点')}
            value={main.anchor}
            onChange={(anchor) => changeMain({ anchor: anchor === 'top' ? 'top' : 'bottom' })}
          >
            <div className={css.radios}>
              <Radio value="top" label={t('sivu646', '顶部')} />
              <Radio value="bottom" label={t('sivu647', '底部')} />
            </div>
          </Radio.Group>
        </InlineField>
        <StyleFields fields={placeFields} style={main} onChange={changeMain} />
      </PanelSection>
      <PanelSection title={t('sivu650', '译文样式')}>
        <StyleFields fields={translationFields} style={translation} onChange={changeTranslation} />
      </PanelSection>
    </div>
  )
})
