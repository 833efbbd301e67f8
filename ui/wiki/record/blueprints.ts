/** The definition of a kind of page that the system can write. */
export interface LearningPageBlueprint {
  /**
   * Each kind has exactly one entry in the list below. The compiler rejects an unknown kind there,
   * but notices neither a missing nor a repeated one, so a new kind must be added to both the
   * union and the list.
   */
  pageKind: LearningPageKind
  /**
   * The builder of the practice page writes its title, "针对训练包", as a literal of its own. Changing
   * the title of `practice_pack` here doesn't change the pages built there.
   */
  title: string
  /**
   * Says what the kind of page is for, independent of any learner's data. It is not the page's
   * `summary`: the practice page builder sets a different sentence for that.
   */
  description: string
  /**
   * Independent of `pageRole`: `practice_pack` is a core page of the practice stage, while
   * `score_improvement_plan`, `expression_improvement` and `timed_mock_review` are extensions of
   * it. All other entries belong to the analysis, even `review_plan`, which schedules training.
   */
  stage: 'analysis' | 'practice'
  /**
   * True for every entry at present, extensions included, so it can't be used to tell core pages
   * from extensions. That is what `pageRole` is for.
   */
  autoGenerate: boolean
  /** Every plan contains the core pages; rules or the model enable the extensions. */
  pageRole: 'core' | 'extension'
}

/**
 * Covers only kinds that have a blueprint. `manual_note` is added in `WikiPageKind` instead, so
 * code that handles any wiki page must use that wider type, and a lookup of a blueprint by page
 * kind must allow for a note that has none.
 */
export type LearningPageKind =
  | 'diagnosis_report'
  | 'source_review'
  | 'mistake_notebook'
  | 'knowledge_card'
  | 'review_plan'
  | 'practice_pack'
  | 'key_points_summary'
  | 'topic_breakthrough'
  | 'score_improvement_plan'
  | 'stage_score_review'
  | 'error_type_analysis'
  | 'knowledge_framework'
  | 'daily_weakness_tracker'
  | 'reading_focus'
  | 'memory_consolidation'
  | 'expression_improvement'
  | 'timed_mock_review'

/** Pages that the learner wrote or edited are manual notes. */
export type WikiPageKind = LearningPageKind | 'manual_note'

/** Plans list their pages in this order. */
export const learningDiagnosisPageBlueprints: LearningPageBlueprint[] = [
  {
    pageKind: 'diagnosis_report',
    title: '学习诊断报告',
    description: '汇总薄弱点、错因分布和代表性证据，先判断问题在哪。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'core',
  },
  {
    pageKind: 'source_review',
    title: '资料复盘',
    description: '检查哪些资料已经进入诊断，哪些来源还缺证据。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'core',
  },
  {
    pageKind: 'mistake_notebook',
    title: '错题整理',
    description: '把近期错误按知识点和错因归类，方便集中复盘。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'core',
  },
  {
    pageKind: 'knowledge_card',
    title: '核心要点与知识卡',
    description: '沉淀当前最该补的知识点、前置关系和修正动作。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'core',
  },
  {
    pageKind: 'review_plan',
    title: '复习路线',
    description: '把本周复习顺序和节奏排出来，减少不知道先做什么。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'core',
  },
  {
    pageKind: 'practice_pack',
    title: '针对训练包',
    description: '围绕薄弱点生成复测题和变式题，检查是否真的掌握。',
    stage: 'practice',
    autoGenerate: true,
    pageRole: 'core',
  },
  {
    pageKind: 'key_points_summary',
    title: '核心考点总结',
    description: '把当前阶段最该记住的方法、结论和得分点收束成一页。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'topic_breakthrough',
    title: '专题突破',
    description: '针对最薄弱专题集中拆解，形成专题复习与练习入口。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'score_improvement_plan',
    title: '提分计划',
    description: '按目标成绩、当前短板和执行节奏给出阶段提分安排。',
    stage: 'practice',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'stage_score_review',
    title: '阶段成绩复盘',
    description: '从多份试卷看阶段表现、失分段和下一轮复习重点。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'error_type_analysis',
    title: '错因统计',
    description: '把错误按类型聚合，判断到底是概念、审题还是表达问题。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'knowledge_framework',
    title: '知识框架整理',
    description: '把笔记和知识点沉淀成一页结构化框架，补学习地图。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'daily_weakness_tracker',
    title: '日常薄弱点追踪',
    description: '按作业和日常练习跟踪反复出现的小问题，避免滚雪球。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'reading_focus',
    title: '阅读突破',
    description: '针对阅读理解、信息提取和审题能力做集中突破。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'memory_consolidation',
    title: '记忆巩固',
    description: '把需要记忆的单词、概念、素材和固定表达整理成巩固页。',
    stage: 'analysis',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'expression_improvement',
    title: '表达提升',
    description: '聚焦书面表达、答题表述和组织结构，减少会而不得分。',
    stage: 'practice',
    autoGenerate: true,
    pageRole: 'extension',
  },
  {
    pageKind: 'timed_mock_review',
    title: '限时复测',
    description: '围绕冲刺目标安排限时练习和复测，检验速度与稳定性。',
    stage: 'practice',
    autoGenerate: true,
    pageRole: 'extension',
  },
]
