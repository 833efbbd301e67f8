/*
 * Shows inside the confirmation what a restore will replace, where each library will go, and which
 * new servers come with the backup. The user can choose another folder for a library or retry one
 * whose path is missing. Both ways ask the host to check the backup again with all chosen folders,
 * and only a successful reply updates the list and tells the caller.
 */
import { Button, Stack } from '@mantine/core'
import { TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import type { BackupContent, ChosenFolders, RestorePlace } from '../../common/types'
import { toast } from '../../kit'
import { session } from '../../library'
import css from './setting-backup.module.css'

interface RestoreWarningProps {
  /** The folder of the backup. */
  backup: string
  content: BackupContent
  onChoose(folders: ChosenFolders): void
}

/** What the user should know before restoring a backup, which may come from somebody else. */
export function RestoreWarning({ backup, content, onChoose }: RestoreWarningProps) {
  const t = useText()
  // Starts with the places from the first check. Later replies replace the whole list, and a
  // changed `content` would not reset it.
  const [places, setPlaces] = useState(content.places)
  // Maps the id of a workspace to the folder chosen for it. Workspaces without a choice have no
  // entry.
  const [chosen, setChosen] = useState<ChosenFolders>({})
  const { workspaceNames: names, newServers } = content

  const choose = async ({ workspaceId }: RestorePlace) => {
    // `flat` accepts both a single folder and a list of them, and the first one counts.
    const [folder] = [
      await host.openDialog('showOpenDialogSync', { properties: ['openDirectory', 'createDirectory'] }),
    ].flat()
    if (!folder) return
    // Earlier choices are kept, and a second choice for the same workspace replaces its first: {
    // a: '/x' } with '/y' chosen for b becomes { a: '/x', b: '/y' }.
    await findPlaces({ ...chosen, [workspaceId]: folder.path })
  }
  const findPlaces = async (folders: ChosenFolders) => {
    const reply = await host.file.checkBackupType(backup, folders)
    // Throwing before the state changes keeps the last accepted folders, here and in the caller.
    // The buttons catch the error and show it as a toast.
    if (!reply.success) throw new Error(reply.error)
    setChosen(folders)
    setPlaces(reply.places)
    // The caller gets the complete map and not just the new entry, so it can simply replace what
    // it has.
    onChoose(folders)
  }
  const showFailure = (error: unknown) => toast.error(t('sivu1018', '备份文件夹路径无效'), error)
  const placeText = ({ path, missingPath }: RestorePlace) => {
    // A missing path comes first, even if `path` is set too. Without either, the text says that
    // the library is skipped unless a folder is chosen.
    if (missingPath)
      return t('sivu5425', '“{{path}}”不存在。请连接它所在的磁盘后重试，或选择其他文件夹，否则不会恢复。', {
        path: missingPath,
      })
    return path ?? t('sivu5150', '原来的位置在此电脑上无法使用。如不选择文件夹，则不会恢复。')
  }
  return (
    <Stack gap={12}>
      {t('sivu5426', '恢复备份将覆盖当前数据，并合并空间列表数据。确定要继续吗？')}
      <div className={css.outcome} data-status="partial">
        <TriangleAlert size={16} />
        <div>
          <b>
            {names.length
              ? t('sivu1015', '恢复操作将覆盖空间{{names}}的数据', { names: names.join('、') })
              : t('sivu1014', '恢复操作将覆盖当前空间数据')}
          </b>
          <p>{t('sivu1016', '如需保留当前空间内容，请先备份再恢复')}</p>
        </div>
      </div>
      {session.hasJobs && t('sivu5566', '正在运行的任务将被取消。')}
      <ul className={css.places} aria-label={t('sivu5152', '资料库')}>
        {places.map((place) => (
          <li key={place.workspaceId}>
            <div>
              <b>{place.name}</b>
              <p>{placeText(place)}</p>
            </div>
            {place.missingPath && (
              <Button
                size="xs"
                aria-label={`${t('sivu331', '重试')}: ${place.name}`}
                onClick={() => findPlaces(chosen).catch(showFailure)}
              >
                {t('sivu331', '重试')}
              </Button>
            )}
            {!place.isListed && (
              <Button
                size="xs"
                aria-label={`${t('sivu978', '选择文件夹')}: ${place.name}`}
                onClick={() => choose(place).catch(showFailure)}
              >
                {t('sivu978', '选择文件夹')}
              </Button>
            )}
          </li>
        ))}
      </ul>
      {newServers.length > 0 && (
        <p className={css.servers}>
          {t('sivu5151', '备份中还有以下服务器的账号，Sivu 会向它们发送你的文本或文档：{{servers}}', {
            servers: newServers.join(', '),
          })}
        </p>
      )}
      <p className={css.hint}>{t('sivu2772', '被替换的文件会在“.replaced”文件夹中保留 30 天')}</p>
    </Stack>
  )
}
