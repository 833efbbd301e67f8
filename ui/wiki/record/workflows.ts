// The workflows and outputs of generation requests.
import { sumBy } from 'es-toolkit'
import type { LearningPageKind } from './blueprints'

/**
 * Each id has exactly one entry in learningCapabilityDefinitions, which supplies its label, page
 * kinds and keywords. A new id needs an entry there too, or it can't be inferred from a prompt and
 * is shown as its bare id.
 */
export type LearningTargetId =
  'diagnosis' | 'review_plan' | 'section_review' | 'practice' | 'mistake_review' | 'key_points'

export type LearningWorkflowId =
  'textbook_deep_review' | 'exam_diagnosis' | 'mixed_score_boost' | 'key_points_digest'

type SourceStrategy = 'deep-read' | 'retrieval' | 'hybrid'

export interface LearningWorkflowDefinition {
  id: LearningWorkflowId
  label: string
  summary: string
  description: string
  sourceStrategy: SourceStrategy
  defaultPrompt: string
  recommendedTargets: LearningTargetId[]
  suitableFor: string[]
  deliverables: string[]
}

/**
 * The Record type makes the compiler demand an entry for each workflow id, but it doesn't tie the
 * `id` inside an entry to its key. Keep the two equal by hand.
 */
export const learningWorkflowMap: Record<LearningWorkflowId, LearningWorkflowDefinition> = {
  textbook_deep_review: {
    id: 'textbook_deep_review',
    label: '教材精读复习',
    summary: '按章节/小节梳理知识点，并生成可直接练习的题。',
    description: '适合教材、讲义、课堂资料。会优先做长文结构抽取，再按小节组织复习页和练习页。',
    sourceStrategy: 'deep-read',
    defaultPrompt: '根据当前教材或讲义，按章节/小节整理可复习的知识点，并生成对应练习题。',
    recommendedTargets: ['review_plan', 'section_review', 'practice', 'key_points'],
    suitableFor: ['教材 PDF', '课堂讲义', '整本资料复习'],
    deliverables: ['复习路线', '小节复习页', '配套练习', '核心要点'],
  },
  exam_diagnosis: {
    id: 'exam_diagnosis',
    label: '试卷诊断巩固',
    summary: '从试卷、作业和批改里找薄弱点、错因和训练方向。',
    description: '适合阶段考试、作业、批注反馈。优先做证据检索和错因诊断，再整理错题和针对训练。',
    sourceStrategy: 'retrieval',
    defaultPrompt: '根据当前试卷、作业和批改资料，找出薄弱点和高频错因，整理错题复盘，并生成针对训练。',
    recommendedTargets: ['diagnosis', 'mistake_review', 'practice'],
    suitableFor: ['阶段试卷', '作业批改', '错题复盘'],
    deliverables: ['诊断报告', '错题整理', '针对训练'],
  },
  mixed_score_boost: {
    id: 'mixed_score_boost',
    label: '教材 + 试卷提分',
    summary: '结合教材结构和真实失分点，做一轮可执行的提分整理。',
    description: '适合同时有教材和试卷的场景。会同时抽教材结构和错题证据，把薄弱点融入复习与练习。',
    sourceStrategy: 'hybrid',
    defaultPrompt: '结合当前教材与试卷资料，先定位薄弱知识点，再按章节整理复习重点，并生成针对训练帮助提分。',
    recommendedTargets: ['diagnosis', 'review_plan', 'section_review', 'practice', 'key_points'],
    suitableFor: ['教材 + 试卷混合', '期中/期末提分', '专题补弱'],
    deliverables: ['诊断报告', '复习路线', '小节复习页', '针对训练', '核心要点'],
  },
  key_points_digest: {
    id: 'key_points_digest',
    label: '重点速记整理',
    summary: '把当前资料压缩成值得反复回看的重点页。',
    description: '适合复习前快速收束资料内容，优先输出重点、方法、记忆材料和复习顺序。',
    sourceStrategy: 'hybrid',
    defaultPrompt: '根据当前资料整理核心知识点、关键方法和阶段复习路线，保留最值得反复回看的内容。',
    recommendedTargets: ['review_plan', 'section_review', 'key_points'],
    suitableFor: ['考前速记', '笔记整理', '知识框架回看'],
    deliverables: ['复习路线', '小节复习页', '核心要点'],
  },
}

/**
 * Follows the order in which the entries are written above, since Object.values keeps insertion
 * order for such keys.
 */
export const learningWorkflowDefinitions = Object.values(learningWorkflowMap)

/**
 * Looks at own keys only, so that an inherited name such as "toString" doesn't pass for a
 * workflow.
 */
const isWorkflowId = (id: string): id is LearningWorkflowId => Object.hasOwn(learningWorkflowMap, id)

/**
 * Takes any string, since requests store the id as plain text. A missing, empty or unknown id
 * gives the textbook workflow, so callers needn't handle undefined.
 */
export const getLearningWorkflowDefinition = (id = ''): LearningWorkflowDefinition =>
  learningWorkflowMap[isWorkflowId(id) ? id : 'textbook_deep_review']

/**
 * Words in these lists must be in lower case, because countWords converts the text but not the
 * words.
 */
const TEXTBOOK_WORDS = ['教材', '讲义', '课本', '章节', '小节', '单元', 'unit', 'lesson', 'chapter']
const EXAM_WORDS = ['试卷', '错题', '诊断', '失分', '批改']
const DIGEST_WORDS = ['重点', '核心', '总结', '速记', '框架', '梳理']

/**
 * The order of the tests matters. A text with "教材" and "试卷" would also pass the exam test, so the
 * mixed case comes first. A text without any of the words ends at the textbook workflow.
 */
export function inferLearningWorkflowId(text: string): LearningWorkflowId {
  const hasOneOf = (words: string[]) => countWords(text, words) > 0
  if (hasOneOf(TEXTBOOK_WORDS) && hasOneOf(EXAM_WORDS)) return 'mixed_score_boost'
  // "作业" counts here but not in the mixed test, because homework often belongs to a unit: "第一单元作业"
  // contains the textbook word "单元", yet gives exam_diagnosis and not mixed_score_boost.
  if (hasOneOf([...EXAM_WORDS, '作业'])) return 'exam_diagnosis'
  return hasOneOf(DIGEST_WORDS) ? 'key_points_digest' : 'textbook_deep_review'
}

/** An output that the learner can request. */
export interface LearningCapabilityDefinition {
  id: LearningTargetId
  label: string
  description: string
  /**
   * Kinds may appear under several outputs: "mistake_notebook" belongs to both diagnosis and
   * mistake_review. Whoever joins the kinds of several outputs has to expect duplicates.
   */
  outputKinds: LearningPageKind[]
  /** Words in a request that suggest this output. */
  keywords: string[]
}

/** The order decides between outputs that match a request equally well. */
export const learningCapabilityDefinitions: LearningCapabilityDefinition[] = [
  {
    id: 'diagnosis',
    label: '薄弱点诊断',
    description: '从试卷、作业和批注里提取错误模式和薄弱点。',
    outputKinds: ['diagnosis_report', 'source_review', 'mistake_notebook'],
    keywords: ['诊断', '薄弱', '错题', '失分', '分析'],
  },
  {
    id: 'review_plan',
    label: '复习计划',
    description: '把当前资料整理成可执行的复习路线。',
    outputKinds: ['review_plan', 'key_points_summary'],
    keywords: ['复习', '计划', '小节', '章节', '路线', '安排'],
  },
  {
    id: 'section_review',
    label: '章节复习页',
    description: '按资料内容生成可直接复习的知识点页面。',
    outputKinds: ['knowledge_card'],
    keywords: ['章节', '小节', '整理', '总结', '要点', '知识点'],
  },
  {
    id: 'practice',
    label: '配套练习',
    description: '围绕知识点和错因生成可回收的练习题。',
    outputKinds: ['practice_pack'],
    keywords: ['练习', '出题', '训练', '复测', '题目'],
  },
  {
    id: 'mistake_review',
    label: '错题整理',
    description: '把反复出错的内容整理成错题本和错因卡。',
    outputKinds: ['mistake_notebook', 'topic_breakthrough'],
    keywords: ['错题', '错因', '复盘', '整理'],
  },
  {
    id: 'key_points',
    label: '核心要点',
    description: '提炼当前资料中最该记住的知识点和得分点。',
    outputKinds: ['key_points_summary'],
    keywords: ['要点', '重点', '核心', '总结'],
  },
]

/**
 * Partial makes the compiler treat a lookup with an arbitrary string as possibly undefined.
 */
export const learningTargetLabels: Partial<Record<string, string>> = Object.fromEntries(
  learningCapabilityDefinitions.map(({ id, label }) => [id, label]),
)

/**
 * An id without a label is returned as it is, so there is always something to show.
 */
export const getLearningWorkflowTargetLabel = (id: string): string => learningTargetLabels[id] ?? id

/** Returns the outputs that a request suggests, the best match first. */
export function inferLearningTargets({ prompt }: { prompt: string }): LearningTargetId[] {
  // Sorting is stable, so equal counts keep the order of the definitions. "整理错题" matches two
  // keywords of mistake_review and one each of diagnosis and section_review, which gives
  // mistake_review, diagnosis, section_review. A prompt without keywords gives an empty list.
  return learningCapabilityDefinitions
    .map(({ id, keywords }) => ({ id, count: countWords(prompt, keywords) }))
    .filter(({ count }) => count > 0)
    .toSorted((a, b) => b.count - a.count)
    .map(({ id }) => id)
}

/**
 * Counts how many of the words occur, not how often: "重点重点" counts once for "重点". Words match
 * anywhere in the text, as Chinese has no spaces between words.
 */
function countWords(text: string, words: string[]): number {
  const lowerCased = text.toLowerCase()
  return sumBy(words, (word) => Number(lowerCased.includes(word)))
}
