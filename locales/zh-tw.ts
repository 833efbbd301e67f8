/*
 * Holds the Traditional Chinese texts under the code zh_tw; a missing key fails to compile.
 */
import { type LocaleTable, metadata } from './table'

export const zhTwLocale: LocaleTable = {
  $metadata: metadata('zh_tw', '繁體中文'),
  sivu17: '取消',
  sivu131: '尚無文件',
  sivu187: '首頁',
}
