import { EmptyState } from '@mantine/core'
import { useText } from '../../common/texts'

export function TranscriptDefaultState() {
  const t = useText()
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      title={t('sivu469', '暂无转写内容')}
      description={t('sivu470', '使用音频转写功能将语音内容转换为文本，支持多种语言和高精度识别。')}
    />
  )
}
