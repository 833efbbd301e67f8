// The Markdown of pages that a model planned from the sources, for a study plan or a generation request.
import { joinPresent, oneLine, orElse, usageSection } from './markdown'

/**
 * Every field may be absent. `phaseLines` writes a default text for each except `output`, whose
 * line is then left out.
 */
interface StudyPhase {
  title?: string
  goal?: string
  focus?: string
  tasks?: readonly string[]
  output?: string
}

export interface StudyPlan {
  objective?: string
  phases?: readonly StudyPhase[]
  keyPoints?: readonly string[]
  weeklyRhythm?: readonly string[]
}

/**
 * The defaults in the parameter cover only missing lists. Empty lists are handled by length or by
 * `listOrElse`, so each heading still has text below it.
 */
export function buildStudyPlanMarkdown({
  objective,
  phases = [],
  keyPoints = [],
  weeklyRhythm = [],
}: StudyPlan): string {
  return joinPresent([
    ...usageSection(
      '先按阶段执行，不要同时推进所有任务。',
      '每一阶段结束后回到资料核对，确认是否真的覆盖到当前目标。',
      '原始资料不会被修改，页面只是基于资料生成的工作区结果。',
    ),
    '## 当前目标',
    objective || '根据当前资料完成阶段复习。',
    '## 阶段安排',
    ...(phases.length ? phases.flatMap(phaseLines) : usualPhases),
    '## 核心要点',
    ...listOrElse(keyPoints, '暂无额外提炼要点。'),
    '## 建议节奏',
    ...listOrElse(weeklyRhythm, '每完成一个阶段，就回看一次资料并收束重点。'),
  ])
}

/**
 * Stands in for the whole phase section when the plan has no phases, and is never mixed with
 * planned ones.
 */
const usualPhases = [
  '### 阶段 1：先梳理章节结构',
  '- 任务：按单元和小节整理内容。',
  '### 阶段 2：提炼高频考点',
  '- 任务：把易考点和必记内容收束成清单。',
  '### 阶段 3：安排回看与复测',
  '- 任务：按时间重新回看重点资料。',
]

/**
 * Fallbacks are chosen after `oneLine`, so a text that it reduces to nothing also gets one. The
 * second phase without a title is headed "### 阶段 2：阶段 2".
 */
function phaseLines({ title, goal, focus, tasks = [], output }: StudyPhase, index: number) {
  return [
    `### 阶段 ${index + 1}：${oneLine(title) || `阶段 ${index + 1}`}`,
    `- 目标：${oneLine(goal) || '梳理当前章节重点。'}`,
    `- 关注点：${oneLine(focus) || '按资料结构推进。'}`,
    ...orElse(
      tasks.map((task) => `- 任务：${oneLine(task)}`),
      '- 任务：根据当前阶段内容完成 2 到 3 个复习动作。',
    ),
    output && `- 交付结果：${oneLine(output)}`,
  ]
}

/**
 * Uses a plain `join`, so the empty strings here become the blank lines between the blocks.
 */
export function buildStudyKeyPointsMarkdown(keyPoints: readonly string[], objective?: string): string {
  return [
    ...usageSection('先看这页，再进入复习路线执行。', '这里只保留最值得反复回看的点，不重复抄原始资料。'),
    '',
    '## 当前目标',
    objective || '围绕当前资料提炼核心要点。',
    '',
    '## 核心要点',
    ...listOrElse(keyPoints, '暂无提炼结果。'),
  ].join('\n')
}

export interface SectionKnowledge {
  objective?: string
  sectionTitle: string
  summary?: string
  /**
   * Only the title is required. A missing explanation gets a default sentence, while a missing tip
   * or question adds no line.
   */
  knowledgePoints?: readonly {
    title: string
    explanation?: string
    reviewTip?: string
    checkQuestion?: string
  }[]
  reviewTasks?: readonly string[]
}

/**
 * Without an objective the section title serves as the goal. The explanation keeps its line
 * breaks, unlike the other texts of a point, so a line in it that looks like a heading of level 2
 * to 4 would start a new section when the page is parsed.
 */
export function buildSectionKnowledgeMarkdown(section: SectionKnowledge): string {
  const { objective, sectionTitle, summary, knowledgePoints = [], reviewTasks = [] } = section
  const points = knowledgePoints.flatMap(({ title, explanation, reviewTip, checkQuestion }) => [
    `### ${oneLine(title)}`,
    explanation || '先理解定义、规则和常见用法。',
    reviewTip && `- 复习动作：${oneLine(reviewTip)}`,
    checkQuestion && `- 自查问题：${oneLine(checkQuestion)}`,
  ])
  // Optional lines may be undefined here, and a plain `join` would turn them into blank lines.
  return joinPresent([
    ...usageSection(
      '先过这一小节的核心知识点，再做自查问题。',
      '如果配套练习连续出错，回到这一页重新看易错点。',
    ),
    '## 小节目标',
    objective || sectionTitle,
    '## 小节概览',
    summary || '围绕这一小节完成知识点梳理和配套复习。',
    '## 核心知识点',
    ...(points.length ? points : ['- 暂无可展示知识点。']),
    '## 复习动作',
    ...listOrElse(reviewTasks, '先完成本节复习，再进入配套练习。'),
  ])
}

/** Writes only an introduction, since the questions themselves are the page's practice items. */
export const buildSectionPracticeMarkdown = (sectionTitle: string): string =>
  [
    ...usageSection('先独立完成这一小节的题，再提交评审。', '如果同类题反复出错，回到对应复习页重看知识点。'),
    '',
    '## 训练主题',
    sectionTitle,
  ].join('\n')

/**
 * Puts each item on one line, since a line break inside an item would end its bullet for the
 * line-based page parser.
 */
const listOrElse = (items: readonly string[], fallback: string) =>
  orElse(items, fallback).map((item) => `- ${oneLine(item)}`)
