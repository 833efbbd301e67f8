/*
 * Fills the place of an empty transcript with a short explanation and the transcribe control as
 * its main button, which takes everything it needs from the session.
 */
import { EmptyState } from '@mantine/core'
import { useText } from '../../common/texts'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { TranscribeControl } from './transcribe-control'

export function TranscriptDefaultState({ session }: { session: MediaSubtitleSession }) {
  const t = useText()
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      title={t('sivu469', '暂无转写内容')}
      description={t('sivu470', '使用音频转写功能将语音内容转换为文本，支持多种语言和高精度识别。')}
    >
      <EmptyState.Actions>
        <TranscribeControl session={session} isMain />
      </EmptyState.Actions>
    </EmptyState>
  )
}
