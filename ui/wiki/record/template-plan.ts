// Plans the kinds of pages of a wiki: the core pages always, the others by rules over its data and optionally by a
// model.
import { countBy, sumBy, uniq } from 'es-toolkit'
import {
  type LearningPageBlueprint,
  type LearningPageKind,
  learningDiagnosisPageBlueprints,
  type WikiPageKind,
} from './blueprints'
import type { ErrorType, SubjectId } from './labels'
import { detectSourceType, type LearningSourceType } from './source-types'
import type { EvidenceItem, KnowledgeNode, PracticeItem, TemplatePlanItem, WikiRecord } from './types'

/** The rules consider only this many weak nodes. */
const MAX_WEAK_NODES = 6
const CORE_REASON = '模板固定核心页，用于保证基础学习流程完整。'
/**
 * countBy leaves out types without sources, so these zeros are spread first to give the rules a
 * number for each type.
 */
const NO_SOURCES: Record<LearningSourceType, number> = { exam: 0, notes: 0, homework: 0, other: 0 }
/**
 * Matched as parts of the goal text, so a longer sentence that contains one of them counts.
 */
const SPRINT_GOALS = ['期末', '冲刺', '提分', '考前', '模考']

/**
 * The rules read nodes, evidence and practice items from these lists, not from the wiki, which
 * supplies only sources, subjects and goals. A caller can therefore plan with records that the
 * wiki does not hold yet.
 */
export interface TemplatePlanInput {
  wiki: WikiRecord
  knowledgeNodes: KnowledgeNode[]
  evidenceItems: EvidenceItem[]
  practiceItems?: PracticeItem[]
}

/**
 * Everything the rules may look at, computed once for each plan. weakNodes holds the lowest scores
 * without any limit on the score, so a rule that needs truly weak nodes must compare masteryScore
 * itself.
 */
export interface LearningTemplateContext extends Required<TemplatePlanInput> {
  weakNodes: KnowledgeNode[]
  goalText: string
  sourceCount: number
  sourceTypeCounts: Record<LearningSourceType, number>
  subjectSet: Set<SubjectId>
  errorCounts: Partial<Record<ErrorType, number>>
}

/**
 * Core entries carry no source; toTemplatePlanItems stores them as 'rule'.
 */
export type TemplatePlanEntry = LearningPageBlueprint &
  Pick<TemplatePlanItem, 'enabled' | 'reasons' | 'priority'> & { source?: 'rule' | 'merged' }

/**
 * Returns one entry for each blueprint, in the same order. A prior item can enable an extension, but never disable it.
 */
export function buildLearningDiagnosisTemplatePlan(
  input: TemplatePlanInput,
  priorItems: TemplatePlanItem[] = [],
): TemplatePlanEntry[] {
  const context = buildLearningDiagnosisTemplateContext(input)
  // If two prior items have the same kind, the later one replaces the earlier.
  const priorByKind = new Map(priorItems.map((item) => [item.pageKind, item]))
  return learningDiagnosisPageBlueprints.map((blueprint) => {
    // Returning before the prior item is looked up keeps core pages enabled with their fixed
    // reason, whatever a model proposed.
    if (blueprint.pageRole === 'core') return { ...blueprint, enabled: true, reasons: [CORE_REASON] }
    const prior = priorByKind.get(blueprint.pageKind)
    const ruleReasons = getExtensionReasons(blueprint.pageKind, context)
    // Reasons of a disabled item are dropped, since they would argue against a page that a rule
    // may still enable. Its priority is used all the same.
    const priorReasons = prior?.enabled ? prior.reasons.map((reason) => reason.trim()) : []
    return {
      ...blueprint,
      enabled: ruleReasons.length > 0 || prior?.enabled === true,
      reasons: uniq([...ruleReasons, ...priorReasons.filter(Boolean)]),
      source: prior?.enabled ? 'merged' : 'rule',
      priority: prior?.priority,
    }
  })
}

/** Returns the parts of the plan that a wiki stores. */
export const toTemplatePlanItems = (plan: TemplatePlanEntry[]): TemplatePlanItem[] =>
  plan.map(({ pageKind, enabled, reasons, source = 'rule', priority }) => ({
    pageKind,
    enabled,
    reasons,
    source,
    priority,
  }))

/** Returns the kinds that the plan enables or, without an input, all kinds that the system can write. */
export function getLearningDiagnosisGeneratedPageKinds(
  input?: TemplatePlanInput,
  priorItems?: TemplatePlanItem[],
): LearningPageKind[] {
  if (!input) return learningDiagnosisPageBlueprints.map(({ pageKind }) => pageKind)
  // Enabled pages that are not generated automatically remain in the plan but are left out here.
  return buildLearningDiagnosisTemplatePlan(input, priorItems)
    .filter(({ autoGenerate, enabled }) => autoGenerate && enabled)
    .map(({ pageKind }) => pageKind)
}

/**
 * Sources are sorted into types by their file names alone. Errors are counted over all evidence,
 * one for each listed type, so an item with two types adds to both.
 */
export function buildLearningDiagnosisTemplateContext({
  wiki,
  knowledgeNodes,
  evidenceItems,
  practiceItems = [],
}: TemplatePlanInput): LearningTemplateContext {
  return {
    wiki,
    knowledgeNodes,
    evidenceItems,
    practiceItems,
    weakNodes: getSortedWeakNodes(knowledgeNodes).slice(0, MAX_WEAK_NODES),
    goalText: wiki.learnerProfile.goals?.trim() ?? '',
    sourceCount: wiki.sources.length,
    sourceTypeCounts: {
      ...NO_SOURCES,
      ...countBy(wiki.sources, ({ fileName }) => detectSourceType(fileName)),
    },
    subjectSet: new Set(wiki.subjectIds),
    errorCounts: countBy(
      evidenceItems.flatMap(({ errorTypes }) => errorTypes),
      (type) => type,
    ),
  }
}

/** Sorts nodes from the weakest to the strongest; equally weak ones keep their order. */
export const getSortedWeakNodes = (nodes: readonly KnowledgeNode[]): KnowledgeNode[] =>
  nodes.toSorted((a, b) => a.masteryScore - b.masteryScore)

/** Returns the reasons for pages of this kind, or none if no rule asks for them. */
export function getExtensionReasons(pageKind: WikiPageKind, context: LearningTemplateContext): string[] {
  // The wider type allows a lookup by any page kind. EXTENSION_RULES itself has only the keys
  // written there, and kinds without rules give undefined and thus no reasons.
  const rules: Partial<Record<WikiPageKind, Rule[]>> = EXTENSION_RULES
  // Every rule that holds adds its reason, in the order of the table, so one page can have
  // several.
  return (rules[pageKind] ?? []).filter(([holds]) => holds(context)).map(([, reason]) => reason)
}

type Rule = [holds: (context: LearningTemplateContext) => boolean, reason: string]

/**
 * Makes a condition for one error type, which holds from the second occurrence on. A type that
 * never occurred is absent from errorCounts and counts as 0.
 */
const countsErrors =
  (type: ErrorType): Rule[0] =>
  ({ errorCounts }) =>
    (errorCounts[type] ?? 0) >= 2

const isLanguageSubject: Rule[0] = ({ subjectSet }) => subjectSet.has('english') || subjectSet.has('chinese')

/**
 * The rules of a page are alternatives: one that holds is enough to enable it. Two files named
 * '期中试卷' count as two exams, for example, which enables stage_score_review, error_type_analysis
 * and timed_mock_review. A new rule needs a reason that is not empty, because the plan enables
 * pages by the number of reasons and shows their texts. The satisfies clause rejects keys that are
 * not page kinds.
 */
const EXTENSION_RULES = {
  key_points_summary: [
    [({ weakNodes }) => weakNodes.length >= 3, '已识别多个薄弱知识点，需要先收束出一页必记要点。'],
    [({ evidenceItems }) => evidenceItems.length >= 6, '诊断证据较多，适合沉淀成高频考点总结。'],
  ],
  topic_breakthrough: [
    [
      ({ weakNodes }) =>
        weakNodes.some(({ masteryScore, evidenceCount }) => masteryScore < 0.55 && evidenceCount >= 2),
      '已有连续失分的薄弱专题，需要拆成单独突破页。',
    ],
    [({ practiceItems }) => practiceItems.length >= 4, '已有一定训练题基础，可以直接挂接专题训练。'],
  ],
  score_improvement_plan: [
    [({ goalText }) => goalText !== '', '已填写学习目标，可以反推阶段提分安排。'],
    [({ practiceItems }) => practiceItems.length >= 3, '已有训练记录，可以按完成情况安排提分节奏。'],
    [({ sourceCount }) => sourceCount >= 4, '资料覆盖了一个阶段，适合生成阶段提分计划。'],
  ],
  stage_score_review: [
    [({ sourceTypeCounts }) => sourceTypeCounts.exam >= 2, '试卷资料较多，适合按阶段复盘成绩和失分段。'],
  ],
  error_type_analysis: [
    [
      ({ errorCounts }) => sumBy(Object.values(errorCounts), (count) => count) >= 5,
      '已累计足够多的错误证据，可以单独做错因统计。',
    ],
    [
      ({ sourceTypeCounts: { exam, homework } }) => exam >= 1 || homework >= 2,
      '有持续作答记录，适合聚合错误类型。',
    ],
  ],
  knowledge_framework: [
    [({ sourceTypeCounts }) => sourceTypeCounts.notes >= 1, '已接入笔记/讲义资料，适合整理知识框架。'],
    [({ goalText }) => goalText.includes('补基础'), '当前目标偏基础补全，需要先补知识地图。'],
  ],
  daily_weakness_tracker: [
    [
      ({ sourceTypeCounts }) => sourceTypeCounts.homework >= 2,
      '作业/日常练习较多，适合跟踪反复出现的小问题。',
    ],
  ],
  reading_focus: [
    [isLanguageSubject, '当前学科包含英语/语文，阅读理解问题值得单独拆页。'],
    [countsErrors('reading'), '审题/信息提取类错误已出现多次。'],
  ],
  memory_consolidation: [
    [isLanguageSubject, '当前学科包含英语/语文，需要单独处理记忆巩固。'],
    [countsErrors('memory'), '记忆缺失类问题已经反复出现。'],
  ],
  expression_improvement: [
    [isLanguageSubject, '当前学科包含英语/语文，表达得分需要单独提升。'],
    [countsErrors('expression'), '表达不规范类问题已经影响得分。'],
  ],
  timed_mock_review: [
    [
      ({ goalText }) => SPRINT_GOALS.some((goal) => goalText.includes(goal)),
      '学习目标偏冲刺阶段，需要安排限时复测。',
    ],
    [({ sourceTypeCounts }) => sourceTypeCounts.exam >= 2, '已有多份试卷资料，可以模拟阶段复测。'],
  ],
} satisfies Partial<Record<LearningPageKind, Rule[]>>
