// The Markdown of the pages that the template plan adds to a diagnosis.
import { type EvidenceItem, getSortedWeakNodes } from '../record'
import { buildErrorTable } from './core-markdown'
import { BLOCK_BREAK, joinPresent, oneLine, orElse, usageSection } from './markdown'
import type { LearningPageInput } from './page-input'
import { formatPercentage, joinErrorLabels, subjectLabel } from './page-values'

/**
 * The cards cover the five weakest nodes, while the two totals above them count all sources and
 * all evidence of the input.
 */
export function buildKeyPointsSummaryMarkdown(input: LearningPageInput): string {
  const { wiki, knowledgeNodes, evidenceItems } = input
  const cards = getSortedWeakNodes(knowledgeNodes)
    .slice(0, 5)
    .map((node, index) =>
      joinPresent([
        `### 要点 ${index + 1}：${oneLine(node.title)}`,
        `- 科目：${subjectLabel(node.subjectId)}`,
        `- 当前掌握度：${formatPercentage(node.masteryScore)}`,
        `- 必须记住：${oneLine(node.description) || '先补定义、规则和常见用法。'}`,
        `- 易丢分提醒：${joinErrorLabels(node.dominantErrorTypes) || '未标注'}`,
      ]),
    )
  return [
    ...usageSection(
      '这是记忆收束页，不是完整诊断页。',
      '每次复习前先快速过一遍，再进入专题页或训练页。',
      '只保留最容易丢分的定义、方法和提醒。',
    ),
    '',
    '## 当前阶段重点',
    `- 资料覆盖：${wiki.sources.length} 份`,
    `- 诊断证据：${evidenceItems.length} 条`,
    '',
    '## 必记知识点',
    ...orElse(cards, '暂无足够知识点数据。'),
  ].join(BLOCK_BREAK)
}

/**
 * Starts from the three weakest nodes and collects for each the evidence and practice that name
 * it. An item that names two of these nodes appears under both topics.
 */
export function buildTopicBreakthroughMarkdown(input: LearningPageInput): string {
  const { knowledgeNodes, evidenceItems, practiceItems = [] } = input
  const cards = getSortedWeakNodes(knowledgeNodes)
    .slice(0, 3)
    .map(({ nodeId, title, description, dominantErrorTypes }, index) => {
      // Asks only for a list of node ids, so the same test works for evidence items and for
      // practice items.
      const isOfTopic = ({ knowledgeNodeIds }: { knowledgeNodeIds: readonly string[] }) =>
        knowledgeNodeIds.includes(nodeId)
      const evidence = evidenceItems.filter(isOfTopic).slice(0, 3)
      return joinPresent([
        `### 专题 ${index + 1}：${oneLine(title)}`,
        `- 当前问题：${oneLine(description) || '需要补专题基础。'} `,
        `- 高频错因：${joinErrorLabels(dominantErrorTypes) || '未标注'}`,
        `- 相关错题数：${evidence.length}`,
        `- 可用训练数：${practiceItems.filter(isOfTopic).length}`,
        ...evidence.map((item) => `- 代表问题：${questionOf(item)}`),
      ])
    })
  return [
    ...usageSection(
      '每次只选一个专题突破，不要并行补多个薄弱点。',
      '先看专题问题，再看代表错题，再进入对应训练。',
    ),
    '',
    '## 当前优先专题',
    ...orElse(cards, '暂无可突破专题。'),
  ].join(BLOCK_BREAK)
}

/**
 * Spreads the weakest nodes over the first two stages and ends with a fixed retest stage. Only the
 * goals, the counts and the node titles vary with the input.
 */
export function buildScoreImprovementPlanMarkdown(input: LearningPageInput): string {
  const { wiki, knowledgeNodes, practiceItems = [] } = input
  // Four nodes fill both stages: the two weakest go to the first, the third and fourth to the
  // second. With two nodes or fewer, the second stage has no entries.
  const weakNodes = getSortedWeakNodes(knowledgeNodes).slice(0, 4)
  // Titles are put on one line once, before they are split between the stages, since a line break
  // would end the list item.
  const titles = weakNodes.map(({ title }) => oneLine(title))
  // Without practice items the total below falls back to the number of weak nodes, so four weak
  // nodes and no practice read as 0/4.
  const completedCount = practiceItems.filter(({ status }) => status === 'completed').length
  return [
    ...usageSection('这是执行页，关注阶段目标和提分顺序。', '不追求一次补全全部知识点，先拿最稳的提分点。'),
    '',
    '## 提分目标',
    `- 学习目标：${oneLine(wiki.learnerProfile.goals) || '未填写'}`,
    `- 当前优先薄弱点：${weakNodes.length} 个`,
    `- 已完成训练：${completedCount}/${practiceItems.length || weakNodes.length}`,
    '',
    '## 分阶段安排',
    '### 第 1 阶段：止损',
    ...titles.slice(0, 2).map((title) => `- 优先解决 ${title}，先把重复错误降下来。`),
    '',
    '### 第 2 阶段：补稳',
    ...titles.slice(2).map((title) => `- 用专项训练把 ${title} 补到能稳定得分。`),
    '',
    '### 第 3 阶段：复测',
    '- 回到混合训练和限时复测，确认提分不是偶然。',
  ].join('\n')
}

export function buildStageScoreReviewMarkdown({ wiki, evidenceItems }: LearningPageInput): string {
  // Testing the type keeps a score of 0, which a plain truth test would drop. Both numbers must be
  // present for an item to count.
  const scoredCount = evidenceItems.filter(
    ({ score, maxScore }) => typeof score === 'number' && typeof maxScore === 'number',
  ).length
  return [
    ...usageSection('这页看阶段表现，不看单题细节。', '先找失分集中段，再回到错题页和专题页处理。'),
    '',
    '## 阶段概览',
    `- 已纳入统计资料：${wiki.sources.length} 份`,
    `- 可计分证据：${scoredCount} 条`,
    '',
    '## 阶段结论',
    '- 先看哪类题稳定失分，再看是否与固定知识点或错因绑定。',
    '- 如果同一阶段资料里反复出现类似错误，优先进入专题突破或错因统计页。',
  ].join('\n')
}

/**
 * The rows are first joined into a single block, because the blank lines between blocks would
 * otherwise split the table. Without errors that block is an empty string, and the fallback takes
 * its place.
 */
export function buildErrorTypeAnalysisMarkdown({ evidenceItems }: LearningPageInput): string {
  return [
    ...usageSection(
      '先判断主要失分是概念、审题、表达还是执行问题。',
      '错因比知识点更稳定，适合拿来设计纠偏动作。',
    ),
    '',
    '## 错因统计',
    joinPresent(buildErrorTable(evidenceItems)) || '暂无足够错因数据。',
  ].join(BLOCK_BREAK)
}

/**
 * Lists up to six nodes as modules, the weakest first. A node without a description shows its
 * title alone, without a trailing comma.
 */
export function buildKnowledgeFrameworkMarkdown({ knowledgeNodes }: LearningPageInput): string {
  return [
    ...usageSection('把零散笔记和知识点收束成结构，不直接刷碎片内容。', '先补主干，再补分支，再回到训练。'),
    '',
    '## 当前知识框架入口',
    ...getSortedWeakNodes(knowledgeNodes)
      .slice(0, 6)
      .map(
        ({ title, description }, index) =>
          `- 模块 ${index + 1}：${oneLine(title)}${appended('，', description)}`,
      ),
  ].join('\n')
}

export function buildDailyWeaknessTrackerMarkdown({ evidenceItems }: LearningPageInput): string {
  // Takes the first ten items in the order of the record, without sorting. An item with the label
  // "第 2 题", no prompt and the diagnosis "漏看条件" in second place gives "- 记录 2：第 2 题，漏看条件".
  const records = evidenceItems
    .slice(0, 10)
    .map((item, index) => `- 记录 ${index + 1}：${questionOf(item)}${appended('，', item.diagnosis)}`)
  return [
    ...usageSection(
      '关注反复出现的小错，不让它们在考试里继续丢分。',
      '每天修一两个问题，比一次看很多更有效。',
    ),
    '',
    '## 日常问题追踪',
    ...orElse(records, '暂无可追踪问题。'),
  ].join('\n')
}

export function buildReadingFocusMarkdown({ evidenceItems }: LearningPageInput): string {
  // An item with several causes appears on the page of each one: reading together with expression
  // puts it here and on the expression page as well.
  const problems = evidenceOf(evidenceItems, 'reading').map(
    (item, index) => `- 阅读问题 ${index + 1}：${questionOf(item)}${appended('，', item.diagnosis)}`,
  )
  return [
    ...usageSection(
      '聚焦阅读理解、信息提取和审题，不与其他问题混在一起。',
      '每次复盘都要明确：漏看了什么，误判了什么。',
    ),
    '',
    '## 阅读突破重点',
    ...orElse(problems, '暂无足够阅读类证据。'),
  ].join('\n')
}

/**
 * Combines two independent selections. The weakest nodes are listed whatever their causes are,
 * while the forgotten points come only from evidence marked as a memory error.
 */
export function buildMemoryConsolidationMarkdown(input: LearningPageInput): string {
  const forgotten = evidenceOf(input.evidenceItems, 'memory').map(
    (item, index) => `- 遗忘点 ${index + 1}：${questionOf(item)}`,
  )
  return [
    ...usageSection('把要记的内容压缩成最小复习单元，反复短时回看。'),
    '',
    '## 记忆重点',
    ...getSortedWeakNodes(input.knowledgeNodes)
      .slice(0, 4)
      .map(({ title }) => `- ${oneLine(title)}`),
    '',
    '## 高频遗忘点',
    ...orElse(forgotten, '暂无高频遗忘点。'),
  ].join('\n')
}

export function buildExpressionImprovementMarkdown({ evidenceItems }: LearningPageInput): string {
  // Adds the teacher's feedback, where the reading page adds the diagnosis. Without feedback the
  // line ends after the question.
  const problems = evidenceOf(evidenceItems, 'expression').map(
    (item, index) =>
      `- 表达问题 ${index + 1}：${questionOf(item)}${appended('，教师反馈：', item.teacherFeedback)}`,
  )
  return [
    ...usageSection('这页只处理表达，不处理不会做。', '重点看：步骤是否完整、表述是否规范、是否答到点上。'),
    '',
    '## 表达问题样本',
    ...orElse(problems, '暂无明显表达问题。'),
  ].join('\n')
}

/**
 * Depends only on the goals and the number of practice items. The advice is fixed, so the page
 * needs no fallback for an empty wiki.
 */
export function buildTimedMockReviewMarkdown({ wiki, practiceItems = [] }: LearningPageInput): string {
  return [
    ...usageSection('冲刺阶段不只看会不会，还要看时间内能不能稳定做出来。'),
    '',
    '## 冲刺目标',
    `- 学习目标：${oneLine(wiki.learnerProfile.goals) || '未填写'}`,
    `- 已有训练题：${practiceItems.length} 道`,
    '',
    '## 执行建议',
    '- 先做基础稳分题，再进中档题，最后做限时混合复测。',
    '- 每次限时后都要回看错因，而不是只对答案。',
  ].join('\n')
}

/**
 * Filters before it cuts, so up to eight matching items are found even if they stand late in the
 * record. The type parameter is taken from the evidence itself and follows any change to its error
 * types.
 */
const evidenceOf = (items: readonly EvidenceItem[], type: EvidenceItem['errorTypes'][number]) =>
  items.filter(({ errorTypes }) => errorTypes.includes(type)).slice(0, 8)

/**
 * Prefers the prompt to the label, and a prompt of only white space counts as missing.
 */
const questionOf = ({ prompt, itemLabel }: EvidenceItem) => oneLine(prompt) || oneLine(itemLabel) || '待补充'

/**
 * Ties the joint to the text, so that a missing text leaves no comma or caption behind.
 */
const appended = (joint: string, text?: string) => (text ? joint + oneLine(text) : '')
