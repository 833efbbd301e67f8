/*
 * Builds the message for a failed sync. A known reason gives its own text with the host's
 * translated words in brackets, otherwise those words stand alone.
 */
import { translateHostMessage } from '../../common/host-messages'
import { storeMessage, type TextPair } from '../../common/texts'
import type { SyncFailureReason, SyncResult } from '../../common/types'

/**
 * The Record type makes the compiler demand a text for each reason. The pairs are only looked up
 * when a failure is described.
 */
const reasonTexts: Record<SyncFailureReason, TextPair> = {
  login: ['sivu2551', '用户名或密码不正确。'],
  forbidden: ['sivu2552', '该账号没有访问权限。'],
  address: ['sivu2553', '该地址不是 WebDAV 文件夹，请检查地址和路径。'],
  unreachable: ['sivu2554', '无法连接到服务器，请检查地址、网络和代理。'],
  serverFull: ['sivu2555', '服务器空间不足，或文件过大。'],
  server: ['sivu2556', '服务器未能完成请求。'],
  otherDevice: ['sivu2557', '另一台设备正在同步，请稍后重试。'],
  diskFull: ['sivu2558', '本机磁盘空间不足。'],
  busy: ['sivu2559', '该空间正在备份、恢复或同步，请稍后重试。'],
}

/** What happened in the user's language, followed by the host's own words. */
export function describeFailure({ reason, error = '' }: SyncResult): string {
  const told = translateHostMessage(error)
  return reason ? `${storeMessage(...reasonTexts[reason])} (${told})` : told
}
