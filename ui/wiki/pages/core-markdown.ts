// The Markdown of the pages that every diagnosis has.
import { type EvidenceItem, getSortedWeakNodes, type KnowledgeNode } from '../record'
import { BLOCK_BREAK, joinPresent, oneLine, orElse, tableCell, usageSection } from './markdown'
import type { LearningPageInput } from './page-input'
import {
  errorLabel,
  formatPercentage,
  formatScore,
  getErrorCounts,
  getNodeMap,
  getSourceEvidenceCounts,
  joinErrorLabels,
  joinTitles,
  subjectLabel,
} from './page-values'

/**
 * The parts are joined by single line breaks, so each empty string becomes one blank line between
 * sections. Lists without entries fall back to a sentence, which keeps every heading followed by
 * some text.
 */
export function buildDiagnosisMarkdown({ wiki, knowledgeNodes, evidenceItems }: LearningPageInput): string {
  // Both the weak points and the training advice read from this list. The advice takes its first
  // five, so it always refers to nodes already shown above.
  const weakNodes = getSortedWeakNodes(knowledgeNodes).slice(0, 8)
  const { gradeLevel, goals } = wiki.learnerProfile
  return [
    ...usageSection(
      '先看最薄弱的 3 个知识点，不要同时补太多。',
      '每个结论都回到代表性证据核对，再决定训练重点。',
      '读完后再进入错题整理和复习路线页面。',
    ),
    '',
    '## 学习者画像',
    `- 年级：${oneLine(gradeLevel) || '未填写'}`,
    `- 学习目标：${oneLine(goals) || '未填写'}`,
    `- 当前资料数：${wiki.sources.length}`,
    '',
    '## 最需要优先处理的薄弱点',
    ...orElse(weakNodes.map(weakPointLine), '暂无足够证据生成薄弱点。'),
    '',
    '## 错因分布',
    ...orElse(buildErrorTable(evidenceItems), '暂无错因统计。'),
    '',
    '## 代表性证据',
    ...orElse(evidenceItems.slice(0, 8).map(evidenceLine), '暂无代表性证据。'),
    '',
    '## 下一步训练建议',
    ...orElse(weakNodes.slice(0, 5).map(trainingLine), '- 先补充更多试卷、作业或批改反馈。'),
  ].join('\n')
}

/**
 * Used directly as a map callback, which supplies the index. A mastery of 0.125 is written as 13%,
 * since 12.5 rounds up, and the causes are left out when the node has none.
 */
function weakPointLine(node: KnowledgeNode, index: number) {
  const { title, subjectId, masteryScore, description, dominantErrorTypes } = node
  const facts = `${subjectLabel(subjectId)}，掌握度 ${formatPercentage(masteryScore)}`
  const causes = dominantErrorTypes.length ? ` 主要错因：${joinErrorLabels(dominantErrorTypes)}` : ''
  return `${index + 1}. **${oneLine(title)}**（${facts}）：${oneLine(description) || '需要继续复盘。'}${causes}`
}

/**
 * The diagnosis is preferred, then the prompt, then a fixed phrase. An item without a label is
 * named by its position, so the first one becomes "证据 1".
 */
function evidenceLine({ itemLabel, diagnosis, prompt, errorTypes }: EvidenceItem, index: number) {
  const finding = oneLine(diagnosis) || oneLine(prompt) || '需要复盘'
  const causes = errorTypes.length ? `（${joinErrorLabels(errorTypes)}）` : ''
  return `- ${oneLine(itemLabel) || `证据 ${index + 1}`}：${finding}${causes}`
}

const trainingLine = ({ title, dominantErrorTypes }: KnowledgeNode) =>
  `- 先复盘 **${oneLine(title)}**，再做 2 到 3 道针对训练题；重点检查是否仍出现 ${joinErrorLabels(dominantErrorTypes) || '同类错误'}。`

/** Returns the lines of the table, or an empty list without errors. */
export function buildErrorTable(evidenceItems: readonly EvidenceItem[]): string[] {
  // An item adds one to each of its causes, so the counts can add up to more than the number of
  // items. One item with reading and careless, and another with careless, give careless 2 and
  // reading 1.
  const counts = getErrorCounts(evidenceItems)
  if (!counts.length) return []
  const rows = counts.map(([type, count]) => `| ${tableCell(errorLabel(type))} | ${count} |`)
  return ['| 错因 | 次数 |', '|---|---:|', ...rows]
}

export function buildSourceReviewMarkdown({ wiki, evidenceItems }: LearningPageInput): string {
  // Files without evidence have no entry in this map, which is why the lookup below falls back to
  // 0.
  const counts = getSourceEvidenceCounts(evidenceItems)
  const sources = wiki.sources.map((source) => ({
    name: source.fileName || source.fileId,
    status: source.status,
    evidenceCount: counts.get(source.fileId) ?? 0,
  }))
  // A source is a gap if it isn't indexed or has no evidence. The text below checks the status
  // first, so a stale source is reported as not ready even when evidence already cites it.
  const gaps = sources.filter(({ status, evidenceCount }) => status !== 'indexed' || !evidenceCount)
  return [
    ...usageSection(
      '先看哪些资料已经进入索引，再看哪些来源还没有形成证据。',
      '如果错题少但资料多，通常说明上传内容还不够聚焦，或需要补充批改信息。',
      '新增资料后，先刷新资料复盘，再重新生成学习诊断。',
    ),
    '',
    '## 来源状态总览',
    '| 资料 | 状态 | 证据条数 |',
    '|---|---|---:|',
    ...sources.map(
      ({ name, status, evidenceCount }) => `| ${tableCell(name)} | ${status} | ${evidenceCount} |`,
    ),
    '',
    '## 当前缺口',
    ...gaps.map(
      ({ name, status }) =>
        `- ${oneLine(name)}：${status === 'indexed' ? '已接入但还没有形成可引用证据' : '尚未准备完成'}`,
    ),
  ].join('\n')
}

/**
 * Blocks are joined by blank lines here, while the lines inside a card are joined by single
 * breaks. This keeps each card together as one list under its heading.
 */
export function buildMistakeNotebookMarkdown({ knowledgeNodes, evidenceItems }: LearningPageInput): string {
  const nodes = getNodeMap(knowledgeNodes)
  // Filtering comes before the cut, so correct answers don't use up any of the twelve places. The
  // mistakes keep the order of the evidence and are numbered among themselves, not by their place
  // in it.
  const mistakes = evidenceItems.filter(isMistake).slice(0, 12)
  // A missing prompt, diagnosis or feedback yields an empty value, which joinPresent drops with
  // its line. The other facts are always listed, with a fallback text where needed.
  const cards = mistakes.map((item, index) =>
    joinPresent([
      `### 错题 ${index + 1}${item.itemLabel ? `：${oneLine(item.itemLabel)}` : ''}`,
      `- 来源：${oneLine(item.sourceFileName || item.sourceFileId)}`,
      `- 分数：${formatScore(item.score, item.maxScore)}`,
      `- 关联知识点：${joinTitles(item.knowledgeNodeIds, nodes) || '未映射'}`,
      `- 错因：${joinErrorLabels(item.errorTypes) || '未标注'}`,
      item.prompt && `- 题目/任务：${oneLine(item.prompt)}`,
      item.diagnosis && `- 复盘结论：${oneLine(item.diagnosis)}`,
      item.teacherFeedback && `- 教师反馈：${oneLine(item.teacherFeedback)}`,
    ]),
  )
  return [
    ...usageSection(
      '按知识点和错因复盘，不要只按时间顺序刷过去。',
      '每条错题至少写清楚：为什么错、下次如何避免、需要补哪块知识。',
      '同一类错题重复出现两次以上，就进入优先训练清单。',
    ),
    '',
    '## 高优先错题',
    ...orElse(cards, '暂无已归档错题。'),
  ].join(BLOCK_BREAK)
}

/** An item without a verdict counts as a mistake only if it names a cause. */
export const isMistake = ({ isCorrect, errorTypes }: EvidenceItem) =>
  isCorrect === false || errorTypes.length > 0

export function buildKnowledgeCardMarkdown({ knowledgeNodes }: LearningPageInput): string {
  // Built from all nodes, not only the six that get a card, so that a prerequisite outside this
  // selection still finds its title.
  const nodes = getNodeMap(knowledgeNodes)
  const weakNodes = getSortedWeakNodes(knowledgeNodes).slice(0, 6)
  const cards = weakNodes.map((node, index) => {
    // Ids without a node are skipped. If none is left, the result is an empty string and the card
    // has no line for prerequisites.
    const prerequisites = joinTitles(node.prerequisiteNodeIds, nodes)
    return joinPresent([
      `### 要点 ${index + 1}：${oneLine(node.title)}`,
      `- 科目：${subjectLabel(node.subjectId)}`,
      `- 掌握度：${formatPercentage(node.masteryScore)}`,
      `- 主要问题：${oneLine(node.description) || '需要继续复盘。'}`,
      `- 高频错因：${joinErrorLabels(node.dominantErrorTypes) || '未分类'}`,
      prerequisites && `- 前置知识：${prerequisites}`,
      ...node.recommendedActions.map((action) => `- 修正动作：${oneLine(action)}`),
    ])
  })
  return [
    ...usageSection(
      '每次只聚焦 1 到 2 个知识点卡片，先补定义和方法，再做练习。',
      '前置知识没有补上时，不要直接做综合题。',
      '卡片里的修正动作应尽量具体，能直接变成下一次训练要求。',
    ),
    '',
    '## 当前核心要点',
    ...orElse(cards, '暂无知识点卡片。'),
  ].join(BLOCK_BREAK)
}
