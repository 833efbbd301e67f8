// Describes the result of a backup, of a restore, or of the check of a folder.
import { messageOf } from '../../../base/values'
import type { TextPair } from '../../common/texts'
import type { BackupDetails, BackupMessage, BackupResult } from '../../common/types'

/**
 * The status tells a caller what to do next: after a failed restore the page goes on as before,
 * while a partial one has changed data and needs a reload.
 */
export interface Outcome {
  status: 'done' | 'partial' | 'failed'
  /** A plain text is the message of a thrown error. */
  text: TextPair | string
  /**
   * Holds the error lines of a reply. It is absent when the outcome comes from a thrown error,
   * whose message is in `text`.
   */
  lines?: string[]
  summary?: BackupDetails['summary']
}

export const BACKUP_ERROR_I18N = {
  backup_folder_invalid: ['sivu1018', '备份文件夹路径无效'],
  backup_folder_placeholder: ['sivu993', '请选择备份文件夹'],
  restore_not_full_backup: ['sivu1017', '只能恢复完整备份，文件备份无法恢复'],
  unknown_error: ['sivu7', '未知错误'],
} satisfies Record<string, TextPair>

/**
 * The `Record` over `BackupMessage` makes the type check fail when a message has no text. Two
 * messages may share one text.
 */
const messageTexts: Record<BackupMessage, TextPair> = {
  'backup.error.path_not_found': ['sivu2760', '文件夹不存在，请确认所在磁盘已连接'],
  'backup.error.no_workspaces': ['sivu2761', '没有可备份的工作空间'],
  'backup.error.no_workspaces_processed': ['sivu2762', '未能备份任何工作空间'],
  'backup.error.no_workspaces_backed_up': ['sivu2762', '未能备份任何工作空间'],
  'backup.error.no_valid_backup': ['sivu2763', '此文件夹中没有完整备份'],
  'backup.error.no_workspaces_restored': ['sivu2764', '未能恢复任何工作空间，数据没有改动'],
  'backup.error.restore_failed': ['sivu2765', '恢复失败'],
  'backup.error.check_backup_type_failed': ['sivu2766', '无法读取备份文件夹'],
  'backup.success.files_success': ['sivu2767', '所有文件均已备份'],
  'backup.success.partial_completed': ['sivu2768', '仅备份了部分数据'],
  'backup.success.all_workspaces_completed': ['sivu2769', '所有工作空间均已备份'],
  'backup.success.partial_workspaces_completed': ['sivu2768', '仅备份了部分数据'],
  'backup.success.all_workspaces_restored': ['sivu2770', '所有工作空间均已恢复'],
  'backup.success.partial_restore_completed': ['sivu2771', '仅恢复了部分数据'],
}

export function outcomeOfReply({ success, message, details, error }: BackupResult): Outcome {
  // A general `error` hides the list in `details.errors`; without either the list is empty.
  const lines = error ? [error] : (details?.errors ?? [])
  // The lines matter only for a successful reply: success with one error gives 'partial', success
  // with none 'done', and no success 'failed' in both cases.
  const status = lines.length ? 'partial' : 'done'
  return {
    status: success ? status : 'failed',
    text: messageTexts[message],
    lines,
    summary: details?.summary,
  }
}

/**
 * An empty message would leave the box blank, so the text pair for an unknown error takes its
 * place.
 */
export const outcomeOfError = (error: unknown): Outcome => ({
  status: 'failed',
  text: messageOf(error) || BACKUP_ERROR_I18N.unknown_error,
})
