/*
 * Turns an update error into a message and its details, in the order in which `UpdateFlow` spreads
 * them into a toast. What `reason` holds depends on the kind, so a new kind needs a case that
 * reads it accordingly.
 */
import { describeError } from '../../common/errors/describe-error'
import { storeMessage } from '../../common/texts'
import type { UpdateError } from '../../common/update-manager'

export function describeUpdateError({
  kind,
  reason,
  cause,
}: UpdateError): [message: string, details: string] {
  switch (kind) {
    case 'notFound':
      return [
        storeMessage('sivu2775', '自动更新文件未找到，请手动下载更新'),
        storeMessage('sivu2776', '您可以访问 GitHub releases 页面手动下载最新版本'),
      ]
    case 'checksum': {
      const advice = storeMessage(
        'sivu2778',
        'SHA512校验不匹配。这可能是由于文件类型不匹配（DMG vs ZIP）或网络传输问题导致的。请重试更新或选择手动下载。',
      )
      const technical = storeMessage('sivu2779', '技术详情：{{reason}}', { reason })
      return [storeMessage('sivu2777', '文件校验失败，已清除缓存'), `${advice}\n\n${technical}`]
    }
    case 'noRepository':
      return [storeMessage('sivu2780', '更新检查失败'), storeMessage('sivu2781', '此 Sivu 未指定发布仓库')]
    case 'cannotStart':
      // Here `reason` is the version that failed, which `isNewFailure` also stores so that it is
      // reported once.
      return [
        storeMessage('sivu5039', '新版本 {{version}} 无法启动', { version: reason }),
        storeMessage('sivu5040', '已恢复当前版本。有更新的版本时，Sivu 会再次提示。'),
      ]
    case 'check':
      // `reason` is described only when there is no `cause`.
      return [storeMessage('sivu2780', '更新检查失败'), describeError(cause ?? reason)]
    case 'download':
      return [storeMessage('sivu2782', '更新下载失败'), describeError(cause ?? reason)]
    case 'install':
      return [storeMessage('sivu2783', '更新安装失败'), describeError(cause ?? reason)]
  }
}
