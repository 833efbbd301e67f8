/*
 * Shows the backup settings and runs a manual backup of either the files or everything. Choices go
 * through one function to the settings store, and the observed store brings them back to the page.
 * A backup first saves pending changes, then calls the host, shows its reply and stores the time.
 * That new time also reaches the restore section, which reads its folder again.
 */
import { Button, Radio, Stack, Switch } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useId, useState } from 'react'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import type { BackupSetting } from '../../common/types'
import { FormHead, FormRow, FormRows } from '../../kit'
import { session } from '../../library'
import { changeBackupSetting, withDefaults } from './backup-setting'
import { FolderField } from './folder-field'
import { BACKUP_ERROR_I18N, type Outcome, outcomeOfError, outcomeOfReply } from './outcome'
import { OutcomeBox } from './outcome-box'
import { RestoreSection } from './restore-section'
import css from './setting-backup.module.css'

/** The page that chooses the target of backups, starts one, and restores one. */
export const SettingBackup = observer(function SettingBackup() {
  const t = useText()
  const targetId = useId()
  const { settingStore, workspaceStore } = useStores()
  // Shows the button as loading, which also keeps a second click from starting another backup.
  const [isBackingUp, setBackingUp] = useState(false)
  // Shared by the backup, failed changes of a setting and the folder field for the target, so the
  // latest of them replaces what was shown.
  const [outcome, setOutcome] = useState<Outcome>()
  // Read from the store at each render, so there is no local copy that could differ from what is
  // stored.
  const { enabled, targetPath, restorePath, backupType, lastBackupTime } = withDefaults(
    settingStore.settings.backup,
  )
  // Handles its own failure, so awaiting it doesn't throw. The restore section relies on this: it
  // reads the folder again after `onChoose`, even when the path could not be stored.
  const change = (fields: BackupSetting) =>
    changeBackupSetting(settingStore, fields).catch((error) => setOutcome(outcomeOfError(error)))

  const backUp = async () => {
    const workspaces = workspaceStore.spaceList
    setOutcome(undefined)
    // With no workspaces the host is not called. The old outcome has already been removed by then.
    if (!workspaces.length) return
    setBackingUp(true)
    try {
      // Writes pending changes first, or the backup could lack the latest edits. If saving fails,
      // the error goes to the catch below and no backup is made.
      await session.flush()
      // The same list of workspaces goes to either call; only the chosen type decides which one
      // runs.
      const reply = await (backupType === 'all' ? host.file.backupAll : host.file.backupFiles)(workspaces)
      // Set before the time is stored, so that a failure to store it replaces this outcome and
      // doesn't get lost behind it.
      setOutcome(outcomeOfReply(reply))
      // A partial backup also counts, since its reply is a success with error lines. A failed one
      // keeps the previous time.
      if (reply.success) await change({ lastBackupTime: Date.now() })
    } catch (error) {
      setOutcome(outcomeOfError(error))
    } finally {
      // Runs after success and failure alike, or the button would go on loading after an error.
      setBackingUp(false)
    }
  }

  // A time of 0 counts as no backup, so the page doesn't show a date in 1970.
  const lastBackup = lastBackupTime
    ? new Date(lastBackupTime).toLocaleString('zh-CN')
    : t('sivu981', '从未备份')
  // Used twice for file backups: as the lead of the page and as the label of the switch.
  const purpose = t('sivu982', '定期自动备份文件到指定文件夹')
  return (
    <>
      <FormHead title={t('sivu916', '数据备份')}>
        <Button variant="filled" loading={isBackingUp} disabled={!targetPath} onClick={backUp}>
          {t('sivu983', '立即备份')}
        </Button>
      </FormHead>
      {backupType === 'files' && <p className={css.lead}>{purpose}</p>}
      <FormRows>
        <FormRow label={t('sivu984', '备份内容')}>
          <Radio.Group
            aria-label={t('sivu984', '备份内容')}
            value={backupType}
            onChange={(chosen) => change({ backupType: chosen as BackupSetting['backupType'] })}
          >
            <Stack className={css.beside} gap={12}>
              <Radio
                value="files"
                label={t('sivu985', '只备份文件')}
                description={
                  <>
                    {t('sivu986', '只备份文件，支持自动备份')}
                    <br />
                    {t('sivu5455', '不含笔记、标注、对话和文件夹，也无法在 Sivu 中恢复')}
                  </>
                }
              />
              <Radio
                value="all"
                label={t('sivu987', '备份所有内容')}
                description={t('sivu988', '备份文件、设置、配置等所有数据，仅支持手动备份')}
              />
            </Stack>
          </Radio.Group>
        </FormRow>
        {backupType === 'files' ? (
          <FormRow label={t('sivu989', '自动备份')}>
            <Switch
              className={css.beside}
              label={purpose}
              checked={enabled}
              disabled={!targetPath}
              onChange={(event) => change({ enabled: event.currentTarget.checked })}
            />
          </FormRow>
        ) : (
          <FormRow label={t('sivu990', '仅手动备份')}>
            <div className={css.beside}>{t('sivu991', '所有内容备份仅支持手动操作，无法启用自动备份')}</div>
          </FormRow>
        )}
        <FormRow label={t('sivu992', '备份目标')} htmlFor={targetId}>
          <Stack gap={8}>
            <FolderField
              id={targetId}
              path={targetPath}
              placeholder={t(...BACKUP_ERROR_I18N.backup_folder_placeholder)}
              buttonText={t('sivu994', '选择备份文件夹')}
              dialog={{ buttonLabel: t('sivu978', '选择文件夹') }}
              onChoose={(path) => change({ targetPath: path })}
              onFailure={setOutcome}
            />
            <p className={css.hint}>
              {`${t('sivu980', '上次备份')}: ${lastBackup}`}
              {enabled && backupType === 'files' && ` · ${t('sivu995', '自动备份已启用')}`}
            </p>
            {backupType === 'all' && (
              <p className={css.hint}>
                {t('sivu5155', '备份中含有你的密钥和密码，请勿让他人访问备份文件夹。')}
              </p>
            )}
            {outcome && <OutcomeBox outcome={outcome} />}
          </Stack>
        </FormRow>
        <RestoreSection
          restorePath={restorePath}
          targetPath={targetPath}
          lastBackupTime={lastBackupTime}
          onChoose={(path) => change({ restorePath: path })}
        />
      </FormRows>
    </>
  )
})
