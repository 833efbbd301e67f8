/*
 * Tells the user that translation needs an AI service; its button emits `showSetting` with the
 * `agentService` tab, which names the settings to open.
 */
import { Button } from '@mantine/core'
import { customEvents, eventBus } from '../../common/events'
import { useText } from '../../common/texts'
import css from './form.module.css'

export function NoServiceNotice() {
  const t = useText()
  return (
    <div className={css.notice}>
      <p>{t('sivu2691', '翻译需要 AI 服务，请在设置中填写服务地址和密钥。')}</p>
      <Button size="xs" onClick={() => eventBus.emit(customEvents.showSetting, { tab: 'agentService' })}>
        {t('sivu71', '配置服务')}
      </Button>
    </div>
  )
}
