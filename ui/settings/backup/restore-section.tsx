/*
 * Lets the user choose a folder, shows what backup it contains, and restores it after a
 * confirmation. A hook asks the host about the folder, and its answer decides whether the button
 * can be used. A finished restore reloads the window at once, a partial one first shows its errors
 * in a dialog that leads to the reload, and a failed one leaves the page usable with the error
 * below the field.
 */
import { Button, Group, Loader, Stack } from '@mantine/core'
import { useEffect, useId, useState } from 'react'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { BackupContent, ChosenFolders } from '../../common/types'
import { confirm, Dialog, FormRow } from '../../kit'
import { BackupFacts } from './backup-facts'
import { FolderField } from './folder-field'
import { BACKUP_ERROR_I18N, type Outcome, outcomeOfError, outcomeOfReply } from './outcome'
import { OutcomeBox } from './outcome-box'
import { restoreBackup } from './restore'
import { reloadAfterRestore } from './restore-notice'
import { RestoreWarning } from './restore-warning'
import css from './setting-backup.module.css'

interface RestoreSectionProps {
  restorePath: string
  /** The folder whose content is shown while no restore folder is chosen. */
  targetPath: string
  /**
   * Not shown here. A changed time only makes the hook read the folder again.
   */
  lastBackupTime: number
  onChoose(path: string): Promise<void>
}

export function RestoreSection({ restorePath, targetPath, lastBackupTime, onChoose }: RestoreSectionProps) {
  const t = useText()
  const { workspaceStore } = useStores()
  const fieldId = useId()
  const [isRestoring, setRestoring] = useState(false)
  const [outcome, setOutcome] = useState<Outcome>()
  // Without a restore folder the facts describe the backup target, yet the button stays disabled,
  // since it also needs `restorePath`.
  const { content, failure, inspectAgain } = useBackupContent(restorePath || targetPath, lastBackupTime)
  // A failed restore takes precedence over a failed check of the folder. A partial outcome is left
  // out, because the dialog shows it.
  const shownFailure = outcome?.status === 'failed' ? outcome : failure

  const restore = async () => {
    if (!content) return
    // A plain variable is enough: the warning writes to it while the confirmation is open, and it
    // is read only after the answer. State would still have its old value in this closure.
    let chosen: ChosenFolders = {}
    const isSure = await confirm({
      title: t('sivu1011', '确认恢复备份'),
      text: (
        <RestoreWarning
          backup={restorePath}
          content={content}
          onChoose={(folders) => {
            chosen = folders
          }}
        />
      ),
      action: t('sivu1010', '立即恢复'),
    })
    if (!isSure) return
    // Removes the error of an earlier attempt, so that the dialog starts with the progress text
    // and not with an old outcome.
    setOutcome(undefined)
    setRestoring(true)
    const result = await restoreBackup(restorePath, chosen, workspaceStore.curWorkspace)
    // `isRestoring` stays true on this path, which keeps the dialog over the page until the reload
    // happens.
    if (result.status === 'done') return reloadAfterRestore()
    // With 'partial' the dialog stays open because of the outcome, even though `isRestoring` ends.
    // With 'failed' it closes, and the error appears in the row.
    setOutcome(result)
    setRestoring(false)
  }
  const choose = async (path: string) => {
    setOutcome(undefined)
    await onChoose(path)
    // Choosing the same folder again changes neither the path nor the time, so without this call
    // its content would not be read anew.
    inspectAgain()
  }

  const chooseText = t('sivu979', '选择恢复文件夹')
  return (
    <FormRow label={t('sivu999', '恢复备份')} htmlFor={fieldId}>
      <Stack gap={8}>
        <FolderField
          id={fieldId}
          path={restorePath}
          placeholder={chooseText}
          buttonText={chooseText}
          dialog={{ buttonLabel: chooseText, ...(restorePath && { defaultPath: restorePath }) }}
          onChoose={choose}
          onFailure={setOutcome}
        />
        <p className={css.hint}>{t('sivu1000', '从备份文件夹恢复数据到原始路径，空间列表数据将进行合并')}</p>
        {content && <BackupFacts content={content} />}
        {shownFailure && <OutcomeBox outcome={shownFailure} />}
        <div className={css.action}>
          <Button loading={isRestoring} disabled={!restorePath || !content?.isFullBackup} onClick={restore}>
            {t('sivu1010', '立即恢复')}
          </Button>
          {restorePath && content?.isFullBackup === false && (
            <p className={css.hint}>{t(...BACKUP_ERROR_I18N.restore_not_full_backup)}</p>
          )}
        </div>
      </Stack>
      {(isRestoring || outcome?.status === 'partial') && <RestoreDialog outcome={outcome} />}
    </FormRow>
  )
}

/** Reads what the folder contains, and reads it again after each backup, which may have been written there. */
function useBackupContent(folder: string, lastBackupTime: number) {
  // The folder is kept with its result, so that a result can be matched with the folder that is
  // wanted now.
  const [found, setFound] = useState<{ folder: string; content?: BackupContent; failure?: Outcome }>()
  const [round, setRound] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new time or round asks for another check
  useEffect(() => {
    if (!folder) return
    // Each run of the effect has its own flag. If the folder changes from A to B while A is being
    // read, the cleanup clears A's flag, and its late reply can't replace that of B.
    let isWanted = true
    host.file
      .checkBackupType(folder)
      .then(
        (reply) => (reply.success ? { content: reply } : { failure: outcomeOfReply(reply) }),
        (error) => ({ failure: outcomeOfError(error) }),
      )
      .then((result) => isWanted && setFound({ folder, ...result }))
    return () => {
      isWanted = false
    }
  }, [folder, lastBackupTime, round])
  // A result for another folder spreads as `false`, which adds nothing, so content and failure are
  // both undefined until the new reply. When the same folder is read again, the old result stays
  // visible meanwhile.
  return { ...(found?.folder === folder && found), inspectAgain: () => setRound((last) => last + 1) }
}

/** Covers the window while its workspace is closed, until the window reloads. Changes could not be saved in between. */
function RestoreDialog({ outcome }: { outcome: Outcome | undefined }) {
  const t = useText()
  // Closing the dialog also reloads, but only once there is an outcome. While the restore runs, a
  // request to close does nothing.
  const reload = () => location.reload()
  return (
    <Dialog
      opened
      title={t('sivu999', '恢复备份')}
      withCloseButton={false}
      onClose={() => outcome && reload()}
    >
      {outcome ? (
        <>
          <OutcomeBox outcome={outcome} />
          <Group justify="flex-end" mt={16}>
            <Button variant="filled" autoFocus onClick={reload}>
              {t('sivu2774', '重新加载')}
            </Button>
          </Group>
        </>
      ) : (
        <Group role="status" gap={12} wrap="nowrap">
          <Loader size={16} />
          {t('sivu2773', '正在恢复，完成后窗口将重新加载。')}
        </Group>
      )}
    </Dialog>
  )
}
