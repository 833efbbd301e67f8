/*
 * Offers one control with two faces, chosen by whether the session has a running transcription.
 * Without one, a panel collects a config, the user confirms the replacement, and the plugin store
 * gets a batch task holding just this file. With one, a gauge shows its progress and cancels it by
 * batch id. The switch needs no local state: the component observes the session and redraws when
 * its transcription appears or goes.
 */
import { AudioLines } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { storeMessage, useText } from '../../common/texts'
import { toast } from '../../kit'
import type { PluginStore, TranscriptTaskConfig } from '../../plugins'
import { confirmReplacing } from '../../tasks'
import { CancelGauge, PanelButton } from '../../translation'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { TranscriptPanel } from '../transcription/transcript-panel'

interface TranscribeControlProps {
  session: MediaSubtitleSession
  /** Whether this is the main button of an empty transcript. */
  isMain?: boolean
}

/** Starts a transcription, shows its progress and cancels it. */
export const TranscribeControl = observer(({ session, isMain }: TranscribeControlProps) => {
  const t = useText()
  const { pluginStore } = useStores()
  const { transcription, file, job } = session
  if (transcription) {
    return (
      <CancelGauge
        progress={transcription.progress}
        onCancel={() => cancelTranscription(pluginStore, transcription.batchId)}
      />
    )
  }
  const start = async (config: TranscriptTaskConfig) => {
    // The check runs before the task is created, so a refusal leaves the current transcript alone
    // and shows no notice.
    if (!(await confirmReplacing(session.transcript.length))) return
    try {
      pluginStore.createBatchTask({ name: file.name, type: 'transcript', files: [file], config })
      toast({ title: t('sivu725', '转写任务创建成功') })
    } catch (error) {
      toast.error(t('sivu726', '转写任务创建失败'), error)
    }
  }
  return (
    <PanelButton
      withLabel
      isMain={isMain}
      label={t('sivu325', '转写')}
      icon={AudioLines}
      disabled={Boolean(job)}
    >
      {(close) => (
        <TranscriptPanel
          onTranscribe={(config) => {
            close()
            void start(config)
          }}
        />
      )}
    </PanelButton>
  )
})

/**
 * Hooks can't be called outside a component, so the text comes from storeMessage instead of
 * useText. The notice waits for the store's call, and a rejected call shows none.
 */
async function cancelTranscription(pluginStore: Pick<PluginStore, 'cancelFileTask'>, batchId: string) {
  await pluginStore.cancelFileTask(batchId, { silent: true })
  toast({ title: storeMessage('sivu727', '转写任务已取消') })
}
