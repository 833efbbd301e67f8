// Plans a week of review for the weakest points. The plan is computed each time it is shown, so it follows the graded
// practice.
import { getSortedWeakNodes, type KnowledgeNode, type PracticeItem } from '../record'
import { oneLine, usageSection } from './markdown'
import type { LearningPageInput } from './page-input'
import { getNodeMap, joinTitles } from './page-values'

export interface ReviewPlanTask {
  /**
   * Built from a node id, as in `<nodeId>-practice`, or from a fixed name such as `day-4-errors`,
   * so a recomputed plan gives the same task the same id.
   */
  taskId: string
  title: string
  detail: string
  nodeIds: string[]
  /**
   * Empty for tasks of reading or writing, and for training tasks that found no matching practice.
   */
  practiceIds: string[]
  /** True when all practice items of the task are completed. A task without practice items is never done. */
  done: boolean
}

export interface ReviewPlanDay {
  /** From 1 to 7. With fewer than three weak points some of the first days are missing. */
  day: number
  label: string
  theme: string
  focus: string
  tasks: ReviewPlanTask[]
}

const MAX_PLANNED_NODES = 5
/**
 * The focus days take the numbers 1 to 3 and the fixed days start at 4. A higher limit would give
 * two days the same number.
 */
const MAX_FOCUS_DAYS = 3

/**
 * Creates up to three days for single weak nodes, followed by four fixed days that draw on all
 * planned nodes and their practice. Without weak nodes only days 4 to 7 are returned, with
 * fallback counts in their texts.
 */
export function buildLearningDiagnosisReviewPlan(
  knowledgeNodes: readonly KnowledgeNode[],
  practiceItems: readonly PracticeItem[],
): ReviewPlanDay[] {
  const { nodes, practice } = planned(knowledgeNodes, practiceItems)
  // Searches only the planned practice. An item that names two focus nodes belongs to the training
  // of both days.
  const practiceOf = ({ nodeId }: KnowledgeNode) =>
    practice.filter(({ knowledgeNodeIds }) => knowledgeNodeIds.includes(nodeId))
  const completedIds = new Set(practiceItems.filter(isCompleted).map(({ practiceId }) => practiceId))
  const task = (
    taskId: string,
    title: string,
    detail: string,
    of: readonly KnowledgeNode[],
    items: readonly PracticeItem[] = [],
  ): ReviewPlanTask => {
    const practiceIds = items.map(({ practiceId }) => practiceId)
    // The length is tested first because `every` returns true for an empty array, which would mark
    // a task without practice as done.
    const done = practiceIds.length > 0 && practiceIds.every((id) => completedIds.has(id))
    return { taskId, title, detail, nodeIds: of.map(({ nodeId }) => nodeId), practiceIds, done }
  }

  const focusNodes = nodes.slice(0, MAX_FOCUS_DAYS)
  // Holds all nodes, not just the planned ones, since a prerequisite of a weak node need not be
  // weak itself.
  const allNodes = getNodeMap(knowledgeNodes)
  const focusDays = focusNodes.map((node, index): ReviewPlanDay => {
    const items = practiceOf(node)
    const basics = joinTitles(node.prerequisiteNodeIds, allNodes) || '基础概念'
    // Without matching items the text proposes one or two variations, while the task keeps an
    // empty `practiceIds` and so stays undone.
    const training = items.length ? `完成 ${items.length} 道相关训练题。` : '完成 1 到 2 道变式题。'
    return {
      day: index + 1,
      label: `重点 ${index + 1}`,
      theme: node.title,
      focus: `补齐 ${basics}，完成 ${items.length || 1} 个针对训练`,
      tasks: [
        task(`${node.nodeId}-review`, '复盘知识点', `重读 ${node.title} 的定义、方法和易错点。`, [node]),
        task(`${node.nodeId}-practice`, '完成训练', training, [node], items),
      ],
    }
  })

  const focusPractice = focusNodes.flatMap(practiceOf)
  // Completed items drop out and later ones move up: with items 1 to 6 of which 2 is completed,
  // these are 1, 3, 4 and 5.
  const open = practice.filter((item) => !isCompleted(item)).slice(0, 4)
  // Takes the first three items whatever their status, so this task can become done, unlike a
  // selection of open items.
  const timed = practice.slice(0, 3)
  const completedCount = practice.filter(isCompleted).length
  return [
    ...focusDays,
    {
      day: 4,
      label: '错因回看',
      theme: '总结高频错误，回到诊断页核对。',
      focus: '对重复错误做二次修正。',
      tasks: [
        task('day-4-errors', '整理错因', '把本周重复出现的错因写成 3 条结论。', focusNodes),
        task(
          'day-4-review',
          '回做错题',
          `复做 ${focusPractice.length || 2} 道本周最容易错的题。`,
          focusNodes,
          focusPractice,
        ),
      ],
    },
    {
      day: 5,
      label: '混合训练',
      theme: '把前几天的知识点混在一起做。',
      focus: '检查是否能在切换题型时保持正确率。',
      tasks: [
        task('day-5-mixed', '混合复测', `完成 ${open.length || 3} 道跨知识点训练。`, nodes, open),
        task('day-5-summary', '总结变化', '写下今天比第 1 天明显进步的 2 个点。', nodes),
      ],
    },
    {
      day: 6,
      label: '限时复测',
      theme: '把会做的内容放进限时场景。',
      focus: '确认速度、稳定性和表达是否达标。',
      tasks: [
        task('day-6-timed', '限时完成', `在规定时间内完成 ${timed.length || 2} 道复测题。`, nodes, timed),
        task('day-6-cards', '复习卡回看', '快速回看 1 页知识卡，补遗漏点。', nodes),
      ],
    },
    {
      day: 7,
      label: '周总结',
      theme: '收束本周成果，决定下周重点。',
      focus: '把本周完成情况写成下周复盘依据。',
      tasks: [
        task(
          'day-7-wrap',
          '周总结',
          `总结本周已完成 ${completedCount}/${practice.length || 1} 道训练题的结果。`,
          nodes,
        ),
        task('day-7-next', '下周计划', '把仍然不稳的 1 到 2 个知识点列为下周重点。', nodes),
      ],
    },
  ]
}

/**
 * Writes the same plan as Markdown. It calls `planned` itself for the counts at the top, and the
 * plan builder selects again from the same arguments, so both parts describe the same nodes and
 * practice.
 */
export function buildReviewPlanMarkdown(input: LearningPageInput): string {
  const { knowledgeNodes, evidenceItems, practiceItems = [] } = input
  const { nodes, practice } = planned(knowledgeNodes, practiceItems)
  const completedCount = practice.filter(isCompleted).length
  return [
    ...usageSection(
      '这是学习顺序页，不是内容页；先按每天任务做，再回到训练页复测。',
      '每天优先完成当天的知识点复盘和训练任务，不要跳过周末复盘。',
      '如果连续两次复测仍然出错，把该知识点退回到第一天。',
    ),
    '',
    '## 本周目标',
    `- 本轮依据：${evidenceItems.length} 条诊断证据 + ${nodes.length} 个优先薄弱点`,
    `- 训练进度：已完成 ${completedCount}/${practice.length || nodes.length} 个复测任务`,
    '- 策略：先基础补缺，再错因修正，最后综合复测',
    '',
    '## 每日任务',
    ...buildLearningDiagnosisReviewPlan(knowledgeNodes, practiceItems).flatMap(dayLines),
  ].join('\n')
}

/**
 * Each day becomes a level 3 heading, which the page parser turns into a section of its own.
 */
const dayLines = ({ day, label, theme, focus, tasks }: ReviewPlanDay) => [
  `### 第 ${day} 天 · ${label}`,
  `- 主题：${oneLine(theme)}`,
  `- 目标：${focus}`,
  ...tasks.map(({ title, detail }) => `- ${title}：${oneLine(detail)}`),
]

/** Returns the weakest nodes and the practice that trains any of them. */
function planned(knowledgeNodes: readonly KnowledgeNode[], practiceItems: readonly PracticeItem[]) {
  // The cut must come after the sorting, or it would keep the first five nodes of the input rather
  // than the weakest five.
  const nodes = getSortedWeakNodes(knowledgeNodes).slice(0, MAX_PLANNED_NODES)
  const ids = new Set(nodes.map(({ nodeId }) => nodeId))
  // One shared node is enough. The filter keeps the order of the input, which decides which items
  // the mixed and the timed training take.
  const practice = practiceItems.filter(({ knowledgeNodeIds }) => knowledgeNodeIds.some((id) => ids.has(id)))
  return { nodes, practice }
}

const isCompleted = ({ status }: PracticeItem) => status === 'completed'
