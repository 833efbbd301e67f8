/*
 * Asks the user to install the PDF translation plugin, with its title, description and a button to
 * its settings if the online list knows it, and otherwise with a plain sentence.
 */
import { Button } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { getPluginDescription, getPluginTitle, showPluginSettings } from '../../plugins'
import css from '../form/form.module.css'
import { PDF_TRANSLATE_PLUGIN_ID } from './pdf-params'

/**
 * Shared by the button below and by other modules that lead to the same settings.
 */
export const showPdfPluginSettings = () => showPluginSettings(PDF_TRANSLATE_PLUGIN_ID)

/** Shown in place of the form while the PDF translation plugin is not installed. */
export const InstallNotice = observer(() => {
  const t = useText()
  const { pluginStore, settingStore } = useStores()
  const { language = 'en' } = settingStore.settings
  // The plugin is not installed, so its texts come from the online list, which may lack it.
  const entry = pluginStore.onlinePluginList.find(({ pluginId }) => pluginId === PDF_TRANSLATE_PLUGIN_ID)
  if (!entry) return <div className={css.notice}>{t('sivu693', '请先安装 PDF2ZH 插件')}</div>
  return (
    <div className={css.notice}>
      <p>
        {t('sivu513', '推荐使用翻译插件')} <b>{getPluginTitle(entry, language)}</b>
      </p>
      <p className={css.hint}>{getPluginDescription(entry, language)}</p>
      <Button size="xs" onClick={showPdfPluginSettings}>
        {t('sivu514', '查看插件')}
      </Button>
    </div>
  )
})
