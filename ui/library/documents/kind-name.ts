import type { LookUp, TextPair } from '../../common/texts'
import type { Classify } from '../../common/types'

/** The kinds by which lists can be filtered. Folders appear only in the trash. */
export type ListedKind = Classify | 'folders'

const names: Record<ListedKind, TextPair | string> = {
  pdf: 'PDF',
  epub: 'EPUB',
  document: 'Word',
  md: ['sivu156', '文本'],
  link: ['sivu3873', '网页'],
  media: ['sivu138', '媒体'],
  image: ['sivu385', '图片'],
  spreadsheet: ['sivu3874', '表格'],
  presentation: ['sivu3875', '演示文稿'],
  unknown: ['sivu818', '未知'],
  folders: ['sivu163', '文件夹'],
}

/** An imported record may have an unknown kind, which is shown as it is stored. */
export function kindName(t: LookUp, kind: ListedKind): string {
  const name = names[kind] ?? kind
  return typeof name === 'string' ? name : t(...name)
}
