/*
 * Turns a field of comma-separated links into one batch of `linkParse` tasks. The field's text is
 * kept together with `isTyped`, which typing sets and which submitting or emptying the field
 * resets; links of failed tasks are put back only while it is false. Once the plugins are loaded
 * and the downloader isn't among them, an install button takes the place of the submit button.
 */
import { Button, Loader } from '@mantine/core'
import { Download } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { textOf } from '../../../base/values'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import { isTaskCancelled } from '../../common/task-types'
import { useText } from '../../common/texts'
import { toast } from '../../kit'
import { getPluginTitle } from '../../plugins'
import css from './media-link-box.module.css'

const DOWNLOADER_ID = 'Ytdlp'

/** Creates download tasks from links to videos and podcasts. */
export const MediaLinkBox = observer(function MediaLinkBox() {
  const t = useText()
  const { pluginStore } = useStores()
  const [{ text }, setField] = useState({ text: '', isTyped: false })
  const hint = t('sivu115', '🌐 支持 YouTube、X、Podcast 等各种视频链接；多个链接用,号分隔')

  // Links that have failed return to the field, to be corrected there. They must not disturb the typing of others.
  useBusEvent(customEvents.taskStatusChange, (change) => {
    if (change.taskType !== 'linkParse' || change.status !== 'failed' || isTaskCancelled(change)) return
    // The event names only the batch, so the link is read from the stored task. If that task is
    // gone, there is no link and the field stays as it is.
    const link = textOf(pluginStore.getFileTaskState(change.batchId)?.config.url)
    // The updater form lets several failures in a row build on each other: an empty field becomes
    // "a", then "a, b". A second failure of "a" changes nothing. `isTyped` stays false, so later
    // failures can still join.
    setField((field) => {
      if (!link || field.isTyped || linksIn(field.text).includes(link)) return field
      return { ...field, text: [...linksIn(field.text), link].join(', ') }
    })
  })

  function submit() {
    const links = linksIn(text)
    // Blank input gets the first message. A lone "," isn't blank but holds no links, so it gets
    // the second one.
    if (!text.trim()) return toast.error(t('sivu107', '未输入链接'), t('sivu108', '请输入有效链接'))
    if (!links.length) return toast.error(t('sivu109', '没有有效链接'), t('sivu110', '请检查链接是否正确'))
    pluginStore.createBatchTask({ name: t('sivu111', '链接解析'), type: 'linkParse', links })
    setField({ text: '', isTyped: false })
    return toast.success(t('sivu112', '批量任务创建成功'))
  }

  // While the plugins are loading, "Install" would flash at every start.
  const isMissing = pluginStore.arePluginsLoaded && !pluginStore.mainConfig.has(DOWNLOADER_ID)
  return (
    <div>
      <div className={css.box}>
        <input
          aria-label={t('sivu111', '链接解析')}
          placeholder={hint}
          spellCheck={false}
          value={text}
          onChange={({ currentTarget: { value } }) => setField({ text: value, isTyped: value !== '' })}
        />
        <span aria-hidden>{t('sivu4000', '视频或播客的链接')}</span>
        {isMissing ? (
          <InstallButton />
        ) : (
          <Button variant="filled" leftSection={<Download size={16} />} onClick={submit}>
            {t('sivu116', '解析')}
          </Button>
        )}
      </div>
      <small className={css.hint} aria-hidden>
        {hint}
      </small>
    </div>
  )
})

/**
 * Blank parts are dropped: " a, ,b," gives ["a", "b"].
 */
const linksIn = (text: string) =>
  text
    .split(',')
    .map((link) => link.trim())
    .filter(Boolean)

function InstallButton() {
  const t = useText()
  const { pluginStore, settingStore } = useStores()
  const [isInstalling, setInstalling] = useState(false)

  async function install() {
    setInstalling(true)
    try {
      const entry = await pluginStore.findListedPlugin(DOWNLOADER_ID)
      // Thrown inside the `try`, so a plugin that isn't listed is reported by the same toast as a
      // failed installation.
      if (!entry) throw new Error(t('sivu2651', '插件列表中没有这个插件'))
      await pluginStore.installPlugin(entry)
      // The installed plugin's own entry names it in the notice; the listed entry steps in if the
      // store doesn't hold it.
      const plugin = pluginStore.mainConfig.get(DOWNLOADER_ID) ?? entry
      toast.success(
        `${getPluginTitle(plugin, settingStore.settings.language ?? 'en')} ${t('sivu113', '已安装')}`,
      )
    } catch (error) {
      toast.error(t('sivu114', '错误'), error)
    } finally {
      // Runs after a failure too, so that the button can be pressed again.
      setInstalling(false)
    }
  }

  return (
    <Button
      variant="filled"
      leftSection={isInstalling ? <Loader size={16} color="currentColor" /> : <Download size={16} />}
      disabled={isInstalling}
      onClick={install}
    >
      {isInstalling ? t('sivu117', '下载中') : t('sivu118', '安装')}
    </Button>
  )
}
