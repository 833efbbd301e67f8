/*
 * Shows a folder path that cannot be typed, only chosen in the host's dialog. The path comes from
 * the parent, so a choice becomes visible once the parent passes it back.
 */
import { Button, TextInput } from '@mantine/core'
import { host } from '../../common/host'
import { BACKUP_ERROR_I18N, type Outcome } from './outcome'
import css from './setting-backup.module.css'

interface FolderFieldProps {
  id: string
  path: string
  placeholder: string
  buttonText: string
  dialog: { buttonLabel: string; defaultPath?: string }
  onChoose(path: string): Promise<void>
  onFailure(outcome: Outcome): void
}

export function FolderField({
  id,
  path,
  placeholder,
  buttonText,
  dialog,
  onChoose,
  onFailure,
}: FolderFieldProps) {
  const choose = async () => {
    try {
      const chosen = await host.openDialog('showOpenDialogSync', { properties: ['openDirectory'], ...dialog })
      // Accepts a single result as well as a list. If nothing was chosen, `folder` is undefined
      // and the field stays as it is.
      const [folder] = [chosen].flat()
      if (folder?.path) await onChoose(folder.path)
    } catch (error) {
      console.error('No folder was chosen:', error)
      // Also reached if `onChoose` rejects, since it is awaited inside the `try`.
      onFailure({ status: 'failed', text: BACKUP_ERROR_I18N.backup_folder_invalid })
    }
  }
  return (
    <div className={css.folder}>
      <TextInput id={id} readOnly value={path} title={path} placeholder={placeholder} />
      <Button onClick={choose}>{buttonText}</Button>
    </div>
  )
}
