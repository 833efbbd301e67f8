/** The kinds of documents that can be sources. */
export const supportedWikiClassifies = [
  'pdf',
  'document',
  'epub',
  'md',
  'text',
  'json',
  'link',
  'media',
  'image',
]

export type LearningSourceType = 'exam' | 'notes' | 'homework' | 'other'

/** The first type whose keywords fit a file name is used. */
const KEYWORDS: [LearningSourceType, string[]][] = [
  ['exam', ['试卷', '考试', '月考', '期中', '期末', '真题', '模拟', '联考']],
  ['notes', ['笔记', '知识点', '讲义', '提纲', '总结', '框架', 'notes']],
  ['homework', ['作业', '练习', '习题', '课后', '订正', '打卡', '默写']],
]

export function detectSourceType(fileName = ''): LearningSourceType {
  const name = fileName.toLowerCase()
  return KEYWORDS.find(([, words]) => words.some((word) => name.includes(word)))?.[0] ?? 'other'
}
