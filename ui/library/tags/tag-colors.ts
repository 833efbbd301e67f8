import type { TextPair } from '../../common/texts'

interface TagColor {
  value: string
  label: TextPair
}

/** The colours that a tag can have. They are stored by value, so old ones must stay. */
export const TagColorKeys: TagColor[] = [
  { value: '#e3e2e0', label: ['sivu1341', '灰色'] },
  { value: '#eee0da', label: ['sivu1342', '粉色'] },
  { value: '#fadec9', label: ['sivu1343', '黄色'] },
  { value: '#fdecc8', label: ['sivu1344', '橙色'] },
  { value: '#dbeddb', label: ['sivu1345', '绿色'] },
  { value: '#d3e5ef', label: ['sivu1346', '蓝色'] },
  { value: '#f5e0e9', label: ['sivu1347', '紫色'] },
  { value: '#ffe2dd', label: ['sivu1348', '红色'] },
  { value: '#e8deee', label: ['sivu1341', '灰色'] },
]
