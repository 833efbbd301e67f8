/*
 * Turns one diagnosis input into the page records of a wiki. A table maps each page kind to its
 * fixed texts, its Markdown builder and the rules for its id lists, while the blueprints decide
 * which kinds are visited and in which order. The builder function first derives shared lists of
 * node, source and practice ids, then makes one record for each page that is due. Text and ids
 * take separate paths: a Markdown builder gets the whole input and makes its own selection, so the
 * limits in the table affect only the ids stored with the page.
 */
import { uniq } from 'es-toolkit'
import {
  buildLearningDiagnosisTemplatePlan,
  getSortedWeakNodes,
  type LearningPageKind,
  learningDiagnosisPageBlueprints,
} from '../record'
import {
  buildDiagnosisMarkdown,
  buildKnowledgeCardMarkdown,
  buildMistakeNotebookMarkdown,
  buildSourceReviewMarkdown,
} from './core-markdown'
import {
  buildDailyWeaknessTrackerMarkdown,
  buildErrorTypeAnalysisMarkdown,
  buildExpressionImprovementMarkdown,
  buildKeyPointsSummaryMarkdown,
  buildKnowledgeFrameworkMarkdown,
  buildMemoryConsolidationMarkdown,
  buildReadingFocusMarkdown,
  buildScoreImprovementPlanMarkdown,
  buildStageScoreReviewMarkdown,
  buildTimedMockReviewMarkdown,
  buildTopicBreakthroughMarkdown,
} from './extension-markdown'
import type { LearningPageInput } from './page-input'
import { buildGeneratedPageId, buildPage } from './page-values'
import { buildReviewPlanMarkdown } from './review-plan'

/**
 * The fixed part of a page, before any data of the wiki is added. The optional fields pick ids for
 * the record and never reach the Markdown builder, so a change to the length of a page's text
 * belongs in that builder.
 */
interface AnalysisPage {
  title: string
  summary: string
  tags: string[]
  /**
   * Receives the full input, not the nodes and practice selected by the fields below.
   */
  build(input: LearningPageInput): string
  /** Whether the page lists all sources of the wiki, not only those with evidence. */
  hasAllSources?: boolean
  /** The number of nodes that the page covers, the weakest first. Without it the page covers all nodes. */
  nodeCount?: number
  /** The practice that the page covers. Without it the page covers none. */
  practice?: 'all' | 'linked'
}

/** The core pages, followed by the extensions. The practice pack is written separately, from its own questions. */
const analysisPages: Record<Exclude<LearningPageKind, 'practice_pack'>, AnalysisPage> = {
  diagnosis_report: {
    title: '学习诊断报告',
    summary: '先看薄弱点、错因和代表性证据，再决定训练重点。',
    tags: ['学习诊断', '薄弱点', '错因分析'],
    build: buildDiagnosisMarkdown,
  },
  source_review: {
    title: '资料复盘',
    summary: '核对资料准备状态、来源覆盖和证据映射情况。',
    tags: ['资料复盘', '来源状态', '证据映射'],
    build: buildSourceReviewMarkdown,
    hasAllSources: true,
    nodeCount: 8,
  },
  mistake_notebook: {
    title: '错题整理',
    summary: '把高频错误按知识点和错因归类，形成可复盘的错题本。',
    tags: ['错题本', '高频错误', '复盘'],
    build: buildMistakeNotebookMarkdown,
    nodeCount: 10,
  },
  knowledge_card: {
    title: '核心要点与知识卡',
    summary: '沉淀当前最该补的知识点、前置关系和修正动作。',
    tags: ['核心要点', '知识卡', '前置知识'],
    build: buildKnowledgeCardMarkdown,
    nodeCount: 8,
  },
  review_plan: {
    title: '复习路线',
    summary: '给出本轮优先顺序、阶段目标和复测节奏。',
    tags: ['复习路线', '学习计划', '阶段安排'],
    build: buildReviewPlanMarkdown,
    nodeCount: 8,
    practice: 'linked',
  },
  key_points_summary: {
    title: '核心考点总结',
    summary: '把当前阶段最该记住的方法、结论和得分点收束成一页。',
    tags: ['核心考点', '记忆收束', '提分要点'],
    build: buildKeyPointsSummaryMarkdown,
    nodeCount: 8,
  },
  topic_breakthrough: {
    title: '专题突破',
    summary: '围绕当前最薄弱专题做集中拆解和训练安排。',
    tags: ['专题突破', '专项复习', '弱项补强'],
    build: buildTopicBreakthroughMarkdown,
    nodeCount: 4,
    practice: 'all',
  },
  score_improvement_plan: {
    title: '提分计划',
    summary: '按目标、优先级和训练节奏给出阶段提分安排。',
    tags: ['提分计划', '阶段目标', '执行节奏'],
    build: buildScoreImprovementPlanMarkdown,
    nodeCount: 6,
    practice: 'all',
  },
  stage_score_review: {
    title: '阶段成绩复盘',
    summary: '从多份试卷看阶段表现、失分段和下一轮复习重点。',
    tags: ['阶段复盘', '成绩趋势', '试卷分析'],
    build: buildStageScoreReviewMarkdown,
    hasAllSources: true,
    nodeCount: 6,
  },
  error_type_analysis: {
    title: '错因统计',
    summary: '按错误类型聚合证据，判断失分到底发生在哪一层。',
    tags: ['错因统计', '错误模式', '纠偏'],
    build: buildErrorTypeAnalysisMarkdown,
    nodeCount: 8,
  },
  knowledge_framework: {
    title: '知识框架整理',
    summary: '把零散知识点和笔记收束成结构化学习地图。',
    tags: ['知识框架', '学习地图', '笔记整理'],
    build: buildKnowledgeFrameworkMarkdown,
    hasAllSources: true,
    nodeCount: 8,
  },
  daily_weakness_tracker: {
    title: '日常薄弱点追踪',
    summary: '跟踪作业和日常练习里反复出现的小问题。',
    tags: ['日常追踪', '作业问题', '薄弱点'],
    build: buildDailyWeaknessTrackerMarkdown,
    nodeCount: 8,
  },
  reading_focus: {
    title: '阅读突破',
    summary: '集中处理阅读理解、信息提取和审题问题。',
    tags: ['阅读突破', '审题', '信息提取'],
    build: buildReadingFocusMarkdown,
    nodeCount: 6,
  },
  memory_consolidation: {
    title: '记忆巩固',
    summary: '整理需要记忆的单词、概念、素材和固定表达。',
    tags: ['记忆巩固', '背诵', '基础沉淀'],
    build: buildMemoryConsolidationMarkdown,
    nodeCount: 6,
  },
  expression_improvement: {
    title: '表达提升',
    summary: '聚焦书面表达、步骤表述和答题规范性。',
    tags: ['表达提升', '答题规范', '书面表达'],
    build: buildExpressionImprovementMarkdown,
    nodeCount: 6,
  },
  timed_mock_review: {
    title: '限时复测',
    summary: '围绕冲刺目标安排限时练习和复测。',
    tags: ['限时复测', '冲刺', '模考'],
    build: buildTimedMockReviewMarkdown,
    hasAllSources: true,
    nodeCount: 6,
    practice: 'all',
  },
}

/** Builds the core pages and the extensions that the plan enables. */
export function buildLearningDiagnosisAnalysisPages(input: LearningPageInput) {
  // Practice items may be absent. The empty default lets the two practice lists below come out
  // empty instead of failing.
  const { wiki, knowledgeNodes, evidenceItems, practiceItems = [], compiledAt } = input
  // A given plan replaces the rules completely, even when it is empty: an empty list is not
  // nullish, so it yields the core pages alone. Only a missing plan is computed from the input.
  const plan = input.planItems ?? buildLearningDiagnosisTemplatePlan(input)
  // A disabled entry becomes an empty list, which flatMap drops, while the kind of an enabled one
  // is kept as a single value.
  const plannedKinds = new Set(plan.flatMap(({ pageKind, enabled }) => (enabled ? pageKind : [])))
  // The order matters, because each page later takes its nodes from the front of this list.
  const weakNodeIds = getSortedWeakNodes(knowledgeNodes).map(({ nodeId }) => nodeId)
  const allSourceIds = uniq(wiki.sources.map(({ fileId }) => fileId))
  // Several evidence items can cite the same file, so duplicates are removed. The ids keep the
  // order in which the evidence first names them.
  const evidenceSourceIds = uniq(evidenceItems.map(({ sourceFileId }) => sourceFileId))
  const knownNodeIds = new Set(weakNodeIds)
  // Practice counts as linked if at least one of its nodes is in the record. With the nodes "weak"
  // and "even", an item for "weak" stays, and one that names only "gone" is left out.
  const linkedPractice = practiceItems.filter((item) =>
    item.knowledgeNodeIds.some((id) => knownNodeIds.has(id)),
  )
  // The keys equal the values that a page's practice field can have, so that field serves directly
  // as the index below.
  const practiceIds = {
    all: practiceItems.map(({ practiceId }) => practiceId),
    linked: linkedPractice.map(({ practiceId }) => practiceId),
  }

  // The pages come out in blueprint order, not in the order of the table above. An empty list
  // skips a kind.
  return learningDiagnosisPageBlueprints.flatMap(({ pageKind, pageRole }) => {
    // The table has no entry for this kind. Returning here also narrows the type, without which
    // the lookup below would not compile.
    if (pageKind === 'practice_pack') return []
    // The plan governs extensions only. A core page is built even if the plan disables it or
    // doesn't mention it.
    if (pageRole === 'extension' && !plannedKinds.has(pageKind)) return []
    const { title, summary, tags, build, hasAllSources, nodeCount, practice } = analysisPages[pageKind]
    // The id depends only on the wiki and the kind, so building again gives the same page id, with
    // all three times set to the new compile time. A missing node count makes slice return the
    // full list. Each page gets its own copy of the citations, so changing one page's list leaves
    // the others alone.
    return buildPage({
      pageId: buildGeneratedPageId(wiki.wikiId, pageKind),
      title,
      pageKind,
      summary,
      content: build(input),
      sourceFileIds: hasAllSources ? allSourceIds : evidenceSourceIds,
      knowledgeNodeIds: weakNodeIds.slice(0, nodeCount),
      practiceItemIds: practice ? practiceIds[practice] : [],
      tags,
      citations: [...(input.citations ?? [])],
      query: input.diagnosisQuery,
      compileServiceId: input.serviceId,
      compileModelId: input.modelId,
      lastCompiledAt: compiledAt,
      createdAt: compiledAt,
      updatedAt: compiledAt,
    })
  })
}
