/*
 * Checks translateHostMessage with Japanese as the window's language: fixed messages, messages
 * with a reason behind them, patterns that carry values, and texts that must come back unchanged.
 */
import { afterEach, expect, test } from 'vitest'
import { translateHostMessage } from './host-messages'
import { instance } from './texts'

// The language belongs to the shared instance, so without this a later test would start in
// Japanese.
afterEach(() => instance.changeLanguage('en'))

test.each([
  ['视频文件不存在', '動画のファイルが見つかりません'],
  [
    '代理测试失败: connect ECONNREFUSED 127.0.0.1:9',
    'プロキシのテストに失敗しました：connect ECONNREFUSED 127.0.0.1:9',
  ],
  [
    'connect ECONNREFUSED 127.0.0.1:9',
    'サービスに接続できません。アドレスとネットワークを確認してください。（connect ECONNREFUSED 127.0.0.1:9）',
  ],
  ['content-list 不是数组格式', 'content-list はリスト形式ではありません'],
  ['请求失败：超时', 'リクエストに失敗しました：超时'],
  ['Out of memory: try fewer pages', 'Out of memory: try fewer pages'],
  [
    'Model "a & b" is currently unavailable for service "Mine".',
    'サービス「Mine」では、現在モデル「a & b」を利用できません。',
  ],
  ['视频', '视频'],
])('%s shows as %s', async (message, shown) => {
  await instance.changeLanguage('ja')
  expect(translateHostMessage(message)).toBe(shown)
})
