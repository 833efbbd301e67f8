import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { storeMessage } from '../../common/texts'
import { toast } from '../../kit'
import type { PluginStore } from '../../plugins'
import { CancelGauge } from '../../translation'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'

/** Shows how far the recognition of the speech is, and cancels it. */
export const TranscribeControl = observer(({ session }: { session: MediaSubtitleSession }) => {
  const { pluginStore } = useStores()
  const { transcription } = session
  if (!transcription) return null
  return (
    <CancelGauge
      progress={transcription.progress}
      onCancel={() => cancelTranscription(pluginStore, transcription.batchId)}
    />
  )
})

async function cancelTranscription(pluginStore: Pick<PluginStore, 'cancelFileTask'>, batchId: string) {
  await pluginStore.cancelFileTask(batchId, { silent: true })
  toast({ title: storeMessage('sivu727', '转写任务已取消') })
}
