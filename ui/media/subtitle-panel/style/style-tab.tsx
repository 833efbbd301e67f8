/*
 * Lays out the controls for the main style and for the style of the translated line. The tab keeps
 * no copy of either: it reads both from the session when it draws, and passes changes to the
 * functions of useStyleChanges.
 */
import { isEqual } from 'es-toolkit'
import { observer } from 'mobx-react-lite'
import { MEDIA_SUBTITLE_PRESETS } from '../../../../base/subtitles/style-options'
import { useText } from '../../../common/texts'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import { PanelSection } from './fields'
import { placeFields, StyleFields, textFields, translationFields } from './style-fields'
import css from './style-tab.module.css'
import { AnchorField, AnimationSection, PresetSection } from './style-tiles'
import { useStyleChanges } from './use-style-changes'

/** The tab for the look of the subtitles. Every change is shown over the picture at once and saved automatically. */
export const StyleTab = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const { subtitleStyle: main, translationSubtitleStyle: translation } = session.styles
  const { changeMain, changeTranslation, choosePreset } = useStyleChanges(session)
  // A preset counts as chosen if laying its style over the main style changes nothing, so
  // properties that it doesn't set play no part. The first match wins, and once the user changes a
  // property away from what the presets set, none matches and presetId becomes null.
  const preset = MEDIA_SUBTITLE_PRESETS.find(({ style }) => isEqual({ ...main, ...style }, main))
  return (
    <div className={css.sections}>
      <AnimationSection value={main.animationPreset} onChange={changeMain} />
      <PresetSection presetId={preset?.id ?? null} onChoose={choosePreset} />
      <PanelSection title={t('sivu637', '文字与颜色')}>
        <StyleFields fields={textFields} style={main} onChange={changeMain} />
      </PanelSection>
      <PanelSection title={t('sivu644', '位置与描边')}>
        <AnchorField value={main.anchor} onChange={changeMain} />
        <StyleFields fields={placeFields} style={main} onChange={changeMain} />
      </PanelSection>
      <PanelSection title={t('sivu650', '译文样式')}>
        <StyleFields fields={translationFields} style={translation} onChange={changeTranslation} />
      </PanelSection>
    </div>
  )
})
