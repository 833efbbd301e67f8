// The labels that the views show for the codes in a record. A code without a label is shown as it is.
import type { ErrorType, PracticeItem, WikiPageKind } from '../record'

/**
 * The texts that views show around a page, apart from its stored title and content.
 */
interface PageKindTexts {
  label: string
  /** Usage hints for a page that has none of its own. */
  usage: string[]
}

/**
 * Shared by manual notes and by kinds that have no entry. Callers receive this very array, so one
 * that changes it would change the hints everywhere.
 */
const generalUsage = ['阅读页面摘要', '按目录进入相关小节', '必要时回看引用资料']

/**
 * The key type demands an entry for each page kind, so adding a kind fails to compile until it has
 * its texts here.
 */
const pageKindTexts: Record<WikiPageKind, PageKindTexts> = {
  diagnosis_report: {
    label: '学习诊断',
    usage: ['先看整体结论', '再看薄弱点和错因', '最后确认训练重点'],
  },
  knowledge_card: {
    label: '知识点卡片',
    usage: ['聚焦单个知识点', '查看定义、例题和易错点', '作为后续模板复用素材'],
  },
  practice_pack: {
    label: '针对训练',
    usage: ['按模块完成练习', '对照答案检查错因', '重复错误回到诊断页复盘'],
  },
  source_review: {
    label: '资料复盘',
    usage: ['核对资料完整性', '确认哪些内容进入诊断', '记录需要补充的材料'],
  },
  mistake_notebook: {
    label: '错题整理',
    usage: ['按知识点归类错题', '总结重复错因', '回到训练页做复测'],
  },
  review_plan: {
    label: '复习路线',
    usage: ['按阶段执行复习', '每阶段结束后复测', '连续出错时回退到上一步'],
  },
  key_points_summary: {
    label: '核心考点',
    usage: ['先快速过重点', '再回到专题或训练', '只记最容易丢分的点'],
  },
  topic_breakthrough: {
    label: '专题突破',
    usage: ['一次只补一个专题', '先看问题再做题', '完成后进入复测'],
  },
  score_improvement_plan: {
    label: '提分计划',
    usage: ['先做止损项', '再做稳分项', '最后用复测确认提分'],
  },
  stage_score_review: {
    label: '阶段成绩复盘',
    usage: ['先看阶段表现', '再找失分集中段', '最后回到专题页处理'],
  },
  error_type_analysis: {
    label: '错因统计',
    usage: ['先看主错因', '再定纠偏动作', '不要只盯单题'],
  },
  knowledge_framework: {
    label: '知识框架整理',
    usage: ['先补主干', '再补分支', '最后回到练习'],
  },
  daily_weakness_tracker: {
    label: '日常薄弱点追踪',
    usage: ['盯住反复出现的小错', '每天只修一两个', '避免问题滚雪球'],
  },
  reading_focus: {
    label: '阅读突破',
    usage: ['只看阅读问题', '明确漏看和误判', '再做针对复测'],
  },
  memory_consolidation: {
    label: '记忆巩固',
    usage: ['压缩成最小记忆单元', '短时反复回看', '和训练页配合使用'],
  },
  expression_improvement: {
    label: '表达提升',
    usage: ['只处理表达问题', '看是否答到点上', '修正格式和步骤'],
  },
  timed_mock_review: {
    label: '限时复测',
    usage: ['先限时做题', '再回看失分点', '最后调整节奏'],
  },
  manual_note: { label: '手动笔记', usage: generalUsage },
}

/** These labels are shorter than those in the text of the pages. */
const errorTypeLabels: Record<ErrorType, string> = {
  concept: '概念不清',
  memory: '记忆缺失',
  application: '规则应用错误',
  reading: '审题不足',
  reasoning: '推理断裂',
  expression: '表达不规范',
  careless: '粗心错误',
  time: '时间管理',
  unknown: '未分类',
}

/**
 * Keyed by the type of the record's field, as is the table of difficulties, so a new value in the
 * record needs a label before the code compiles.
 */
const practiceTypeLabels: Record<PracticeItem['practiceType'], string> = {
  choice: '选择题',
  blank: '填空题',
  short_answer: '简答题',
  essay: '论述题',
  worked_solution: '解答题',
  review_card: '复习卡',
}

const difficultyLabels: Record<PracticeItem['difficulty'], string> = {
  foundation: '基础',
  standard: '标准',
  challenge: '提升',
}

/**
 * Has no key type, unlike the tables above. A new status would compile without a label and be
 * shown as its code.
 */
const practiceStatusLabels = { generated: '已生成', assigned: '已分配', completed: '已完成' }

/**
 * Checks for own keys, because codes arrive as plain strings. A code such as "constructor" would
 * otherwise find a member inherited from Object instead of counting as unknown.
 */
const lookUp = <Value>(table: Record<string, Value>, code: string): Value | undefined =>
  Object.hasOwn(table, code) ? table[code] : undefined

/**
 * An unknown kind gets a general label, not its code as in the functions for the other tables.
 */
export const getPageKindLabel = (kind: string): string => lookUp(pageKindTexts, kind)?.label ?? '学习页面'
/**
 * Returns the array of the table itself, so callers must treat it as read-only.
 */
export const getDefaultUsageItems = (kind: string): string[] =>
  lookUp(pageKindTexts, kind)?.usage ?? generalUsage
export const getErrorTypeLabel = (type: string): string => lookUp(errorTypeLabels, type) ?? type
export const getPracticeTypeLabel = (type: string): string => lookUp(practiceTypeLabels, type) ?? type
export const getDifficultyLabel = (difficulty: string): string =>
  lookUp(difficultyLabels, difficulty) ?? difficulty
/**
 * Accepts any string and returns it unchanged when no label is found, so the result is never
 * undefined.
 */
export const getPracticeStatusLabel = (status: string): string =>
  lookUp(practiceStatusLabels, status) ?? status
