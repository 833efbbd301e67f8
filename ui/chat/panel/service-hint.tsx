/*
 * Explains why no answer can be given and offers the way out, in one of two variants. If normal
 * mode would help, a button switches to the mode 'service' and the settings come second; otherwise
 * the settings are the only action.
 */
import { Button, EmptyState } from '@mantine/core'
import { MessageCircle } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useText } from '../../common/texts'
import type { ServiceChoice } from '../service-choice'

/** Shown while no service can answer in the current mode. */
export const ServiceHint = observer(({ choice }: { choice: ServiceChoice }) => {
  const t = useText()
  // This one flag picks the description, the presence of the mode button and the emphasis, so
  // exactly one button is filled in either variant.
  const { needsNormalMode } = choice
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      icon={<MessageCircle size={32} />}
      title={t('sivu2348', '边读边问')}
      description={
        needsNormalMode
          ? t(
              'sivu2960',
              '现有服务都不支持 Agent 模式：它需要兼容 Anthropic 格式的服务和能调用工具的模型。你可以改用普通模式提问。',
            )
          : t('sivu2349', '回答来自你选择的 AI 服务。请在设置中填写服务地址和密钥，或在本机启动 Ollama。')
      }
    >
      <EmptyState.Actions>
        {needsNormalMode && (
          <Button variant="filled" onClick={() => choice.setMode('service')}>
            {t('sivu89', '普通模式')}
          </Button>
        )}
        <Button variant={needsNormalMode ? undefined : 'filled'} onClick={choice.openAgentServiceSettings}>
          {t('sivu71', '配置服务')}
        </Button>
      </EmptyState.Actions>
    </EmptyState>
  )
})
