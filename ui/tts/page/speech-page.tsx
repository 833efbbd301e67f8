/*
 * Puts the text pane beside the voice pane and hands both the same speech store, which outlives
 * the page. While the store lists no speech plugin, a hint with a button to the plugin settings
 * replaces the voice pane, but the text can still be edited.
 */
import { Button, EmptyState } from '@mantine/core'
import { Mic } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { showPluginSettings } from '../../plugins'
import css from './speech-page.module.css'
import { TextPane } from './text-pane'
import { useSpeechStore } from './use-speech-store'
import { VoicePane } from './voice-pane'

/** The page that turns a text into speech, with one voice or as a dialogue. */
export const TTSPanel = observer(function TTSPanel() {
  const { pluginStore } = useStores()
  const speech = useSpeechStore()
  const { speakers } = speech
  // The cleanup is needed because the player belongs to the store, not to the page, so unmounting
  // alone would not stop a preview.
  useEffect(() => {
    speakers.models.reload()
    // An empty list counts as not loaded yet. A filled one is not requested again when the page is
    // mounted anew.
    if (!pluginStore.onlinePluginList.length) void pluginStore.getOnlinePluginList()
    return () => speakers.player.stop()
  }, [speakers, pluginStore])
  useBusEvent(customEvents.activeTab, () => speakers.player.stop()) // The page stays mounted while another tab is open.
  return (
    <div className={css.page}>
      <div className={css.panes}>
        <TextPane speech={speech} />
        {speakers.plugins.length ? <VoicePane speech={speech} /> : <NoPlugin />}
      </div>
    </div>
  )
})

function NoPlugin() {
  const t = useText()
  return (
    <EmptyState
      className={css.none}
      icon={<Mic size={20} />}
      title={t('sivu1393', '未安装语音合成插件')}
      description={t(
        'sivu1394',
        '请前往设置 → 插件管理，安装并启用支持语音合成（TTS）的插件后再使用配音功能。',
      )}
    >
      <Button onClick={() => showPluginSettings()}>{t('sivu1395', '前往插件管理')}</Button>
    </EmptyState>
  )
}
