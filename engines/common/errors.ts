// Errors with a text in every interface language. The text is one sentence that also says what to do.
import { z } from 'zod'
import { isDiskFull } from '../../base/errors/program-output'
import { isRecord, messageOf } from '../../base/values'
import type { Text } from './text'

/** Can be thrown anywhere, also in a child process. The language is chosen when the error leaves the engine. */
export class EngineError extends Error {
  constructor(
    readonly text: Text,
    options?: ErrorOptions,
  ) {
    super(text.en, options)
  }
}

/** Callers recognise a cancelled job by this message, so it is never translated. */
export class CancelledError extends Error {
  constructor() {
    super('Cancelled')
  }
}

export function explainError(error: unknown): Text {
  if (error instanceof EngineError) return error.text
  if (error instanceof z.ZodError) {
    return texts.invalidOptions([...new Set(error.issues.map(({ path }) => path.join('.')))].join(', '))
  }
  const { code, path, dest } = isRecord(error) ? error : ({} as Record<string, unknown>)
  const file = dest ?? path
  const message = messageOf(error)
  if (code === 'ENOSPC' || code === 'EDQUOT' || isDiskFull(message)) return texts.diskFull
  if (typeof file !== 'string') return texts.unexpected(message)
  if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') return texts.noAccess(file)
  return code === 'ENOENT' ? texts.missingFile(file) : texts.unexpected(message)
}

const texts = {
  diskFull: {
    en: 'The disk is full; free some space and try again.',
    zh: '磁盘已满，请释放一些空间后重试。',
    zh_tw: '磁碟已滿，請釋出一些空間後再試一次。',
    ja: 'ディスクがいっぱいです。空き容量を増やしてから、もう一度お試しください。',
  },
  noAccess: (path: string) => ({
    en: `Sivu may not use ${path}; check its permissions or choose another place.`,
    zh: `Sivu 无权访问 ${path}，请检查权限或另选位置。`,
    zh_tw: `Sivu 無權存取 ${path}，請檢查權限或另選位置。`,
    ja: `${path} にアクセスできません。権限を確認するか、別の場所を選んでください。`,
  }),
  missingFile: (path: string) => ({
    en: `${path} doesn't exist; check whether it was moved or deleted.`,
    zh: `找不到 ${path}，请检查它是否已被移动或删除。`,
    zh_tw: `找不到 ${path}，請檢查它是否已被移動或刪除。`,
    ja: `${path} が見つかりません。移動または削除されていないか確認してください。`,
  }),
  invalidOptions: (names: string) => ({
    en: `The request has missing or invalid options (${names}); correct them and try again.`,
    zh: `请求的参数缺失或无效（${names}），请更正后重试。`,
    zh_tw: `請求的參數缺少或無效（${names}），請更正後再試一次。`,
    ja: `リクエストのオプションが不足しているか無効です（${names}）。修正してから、もう一度お試しください。`,
  }),
  unexpected: (reason: string) => ({
    en: `The job failed (${reason}); please try again.`,
    zh: `任务失败（${reason}），请重试。`,
    zh_tw: `工作失敗（${reason}），請再試一次。`,
    ja: `処理に失敗しました（${reason}）。もう一度お試しください。`,
  }),
}
