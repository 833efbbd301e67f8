/*
 * Shows the help row at the foot of the sidebar and its menu. The feedback entries appear only if
 * there is a web site, one of them only in Chinese, and both open the same link. Exporting logs
 * asks for a folder, hands its path to the host and confirms with a toast.
 */
import { Menu } from '@mantine/core'
import { CircleHelp } from 'lucide-react'
import { host } from '../../common/host'
import { hasWebSite, openLink } from '../../common/links'
import { instance, storeMessage, useText } from '../../common/texts'
import { SidebarRow, toast } from '../../kit'

export function HelpMenu() {
  const t = useText()
  const { language } = instance
  const openFeedback = () => openLink('feedback', language)
  return (
    <Menu position="top-start">
      <Menu.Target>
        <SidebarRow icon={<CircleHelp size={16} />} label={t('sivu181', '帮助与反馈')} />
      </Menu.Target>
      <Menu.Dropdown>
        {hasWebSite && language === 'zh' && (
          <Menu.Item onClick={openFeedback}>{t('sivu182', '微信群')}</Menu.Item>
        )}
        {hasWebSite && <Menu.Item onClick={openFeedback}>{t('sivu183', '反馈问题')}</Menu.Item>}
        <Menu.Item onClick={exportLogs}>{t('sivu184', '导出日志')}</Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}

async function exportLogs() {
  try {
    const options = {
      properties: ['openDirectory' as const],
      buttonLabel: storeMessage('sivu978', '选择文件夹'),
    }
    const chosen = await host.openDialog('showOpenDialogSync', options)
    // Ends without a message if nothing was chosen. An array is passed over as well, since the
    // next step needs the path of a single choice.
    if (!chosen || Array.isArray(chosen)) return
    await host.app.exportLogs(chosen.path)
    toast({ description: storeMessage('sivu180', '导出日志成功'), variant: 'success' })
  } catch (error) {
    console.error('The logs could not be exported:', error)
  }
}
