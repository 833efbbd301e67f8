/** The subjects of a learner, in the order in which they are offered. */
export const subjectLabels = {
  math: '数学',
  english: '英语',
  chinese: '语文',
  physics: '物理',
  chemistry: '化学',
  biology: '生物',
  history: '历史',
  geography: '地理',
  politics: '政治',
  science: '科学',
  other: '其他',
}

export type SubjectId = keyof typeof subjectLabels

export const defaultSubjectIds: SubjectId[] = ['math']

/** The reasons for wrong answers. */
export const errorLabels = {
  concept: '概念不清',
  memory: '记忆缺失',
  application: '规则应用错误',
  reading: '审题/信息提取不足',
  reasoning: '推理链断裂',
  expression: '表达不规范',
  careless: '粗心/执行错误',
  time: '时间管理问题',
  unknown: '未分类',
}

export type ErrorType = keyof typeof errorLabels
