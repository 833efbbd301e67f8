/*
 * Holds the Simplified Chinese texts, which the default texts at calls in the ui folder must
 * equal.
 */
import { type LocaleTable, metadata } from './table'

export const zhLocale: LocaleTable = {
  $metadata: metadata('zh', '简体中文'),
  sivu17: '取消',
  sivu131: '暂无文档',
  sivu187: '首页',
}
