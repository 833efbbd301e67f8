/*
 * Holds the Japanese texts; the LocaleTable type rejects a missing or unknown key at compile time.
 */
import { type LocaleTable, metadata } from './table'

export const jaLocale: LocaleTable = {
  $metadata: metadata('ja', '日本語'),
  sivu17: 'キャンセル',
  sivu131: 'ドキュメントがありません',
  sivu187: 'ホーム',
}
