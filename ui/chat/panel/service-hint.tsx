import { Button, EmptyState } from '@mantine/core'
import { MessageCircle } from 'lucide-react'
import { useText } from '../../common/texts'

/** Before there is a service that could answer. */
export function ServiceHint({ onConfigure }: { onConfigure(): void }) {
  const t = useText()
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      icon={<MessageCircle size={32} />}
      title={t('sivu2348', '边读边问')}
      description={t(
        'sivu2349',
        '回答来自你选择的 AI 服务。请在设置中填写服务地址和密钥，或在本机启动 Ollama。',
      )}
    >
      <EmptyState.Actions>
        <Button variant="filled" onClick={onConfigure}>
          {t('sivu71', '配置服务')}
        </Button>
      </EmptyState.Actions>
    </EmptyState>
  )
}
