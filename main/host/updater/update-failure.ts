/*
 * Turns whatever was thrown during an update into the error that the window shows. Code that knows
 * the cause throws an `UpdateFailure` with a kind; for other errors the kind comes from a 404
 * status or else from the step that failed. The kind then selects the message, the link for a
 * manual download and whether a retry is offered.
 */
import { type ErrorReason, reasonOf } from '../../../base/errors/coded-error'
import { isRecord, messageOf } from '../../../base/values'
import type { UpdateError, UpdateFailureKind } from '../../../bridge/updates'
import { releasePageUrl } from '../network/endpoints'
import { HttpStatusError } from '../network/remote-file'

export class UpdateFailure extends Error {
  constructor(
    readonly kind: UpdateFailureKind,
    message: string,
  ) {
    super(message)
  }
}

const CHECKSUM_ADVICE =
  'SHA512校验不匹配。这可能是由于文件类型不匹配（DMG vs ZIP）或网络传输问题导致的。请重试更新或选择手动下载。'

/** Decides by the kind of failure and not by its message, because a digest can contain "404". */
export function toUpdateError(failure: unknown, step: 'check' | 'download' | 'install'): UpdateError {
  // A 404 during a download gives `notFound`, while an unknown error in the same step gives
  // `download`.
  const kind = kindOf(failure) ?? step
  const reason = messageOf(failure)
  const common = { kind, reason }
  if (kind === 'notFound') {
    const details = '您可以访问 GitHub releases 页面手动下载最新版本'
    return { ...common, message: '自动更新文件未找到，请手动下载更新', details, downloadUrl: releasePageUrl }
  }
  if (kind === 'checksum') {
    const details = `${CHECKSUM_ADVICE}\n\n技术详情：${reason}`
    return {
      ...common,
      message: '文件校验失败，已清除缓存',
      details,
      downloadUrl: releasePageUrl,
      canRetry: true,
    }
  }
  const canRetry = kind === 'download'
  // A reason carried by the error itself comes first. A lost connection is named as the cause only
  // for a download, the one kind here that can be retried.
  const cause = reasonOf(failure) ?? (canRetry && isConnectionLost(failure) ? INTERRUPTED : undefined)
  return {
    ...common,
    message: '更新检查失败',
    details: String(failure),
    ...(cause && { cause }),
    ...(canRetry && { canRetry }),
  }
}

const INTERRUPTED: ErrorReason = { code: 'downloadInterrupted', values: {} }

/**
 * The second code is what Node reports when a stream closes before its end, as with a response
 * that is cut off.
 */
const isConnectionLost = (failure: unknown) =>
  isRecord(failure) && ['ECONNRESET', 'ERR_STREAM_PREMATURE_CLOSE'].includes(String(failure.code))

function kindOf(failure: unknown): UpdateFailureKind | undefined {
  if (failure instanceof UpdateFailure) return failure.kind
  return failure instanceof HttpStatusError && failure.status === 404 ? 'notFound' : undefined
}
