import type { ErrorCode } from '../../../base/errors/messages'
import type { TextPair } from '../texts'

/** What the user reads. The placeholders are the error's values. */
export const errorTexts: Record<ErrorCode, TextPair> = {
  diskFull: ['sivu2558', '本机磁盘空间不足。'],

  archiveDamaged: ['sivu2591', '压缩包已损坏或受密码保护。'],
  archiveNotUnpacked: ['sivu5000', '无法解压该压缩包'],
  backupFolderMissing: ['sivu5304', '备份文件夹不存在，请确认所在磁盘已连接：{{path}}'],
  libraryMissing: ['sivu2501', '“{{path}}”不存在。请连接它所在的磁盘或将文件夹放回原处，然后重试。'],

  modelDownloadFailed: ['sivu2196', '模型下载失败'],
}
