/*
 * Checks the generated pages, the practice pack, the weekly plan and the study Markdown against
 * exact text. Small partial records pass through normalizeWiki first, so the builders get complete
 * data while each test states only what matters to it. Several tests share one algebra fixture,
 * whose odd values each serve some expectation, so a change there can break tests further down.
 * Line breaks in the expected strings count, because they pin how sections and blocks are joined.
 */
import { expect, test } from 'vitest'
import { learningDiagnosisPageBlueprints, normalizeWiki, type WikiRecord } from '../record'
import { buildLearningDiagnosisAnalysisPages } from './analysis-pages'
import { formatScore } from './page-values'
import { buildLearningDiagnosisPracticePage } from './practice-page'
import { buildLearningDiagnosisReviewPlan } from './review-plan'
import { parseWikiPageMarkdown } from './sections'
import {
  buildSectionKnowledgeMarkdown,
  buildStudyKeyPointsMarkdown,
  buildStudyPlanMarkdown,
} from './study-markdown'

/**
 * Keeps the field names checked but leaves their values open, so that nodes and items can be given
 * with only some of their fields.
 */
type Content = { [Key in keyof WikiRecord]?: unknown }

/**
 * The content is spread last, so a test can override the id or the times.
 */
const wikiOf = (content: Content) => normalizeWiki({ wikiId: 'w', createdAt: 1, updatedAt: 1, ...content })

/**
 * The optional plan can only be the empty list. Leaving it out keeps the field absent, which makes
 * the builder compute a plan by its rules.
 */
function analysisPages(content: Content, more: { planItems?: [] } = {}) {
  const wiki = wikiOf(content)
  const { knowledgeNodes, evidenceItems, practiceItems } = wiki
  const pages = buildLearningDiagnosisAnalysisPages({
    wiki,
    knowledgeNodes,
    evidenceItems,
    practiceItems,
    compiledAt: 5,
    ...more,
  })
  // A Map keeps insertion order, so its keys also show the order in which the pages were built.
  return new Map(pages.map((page) => [page.pageKind, page]))
}

/**
 * Holds the awkward cases: a pipe and line breaks in names, a heading mark inside a title, two
 * nodes with equal mastery, ids of a node that doesn't exist and a maximum score of 0. The weakest
 * node stands second, so a correct order proves that sorting took place.
 */
const algebra: Content = {
  sources: [
    { fileId: 'f1', fileName: '期中|试卷\n甲', status: 'indexed' },
    { fileId: 'f2', fileName: '讲义', status: 'indexed' },
    { fileId: 'f3', fileName: '作业', status: 'stale' },
  ],
  knowledgeNodes: [
    { nodeId: 'even', title: '因式分解', subjectId: 'math', masteryScore: 0.5 },
    {
      nodeId: 'weak',
      title: '判别式\n## 与根',
      subjectId: 'math',
      masteryScore: 0.125,
      dominantErrorTypes: ['careless', 'reading'],
      prerequisiteNodeIds: ['even', 'gone'],
      recommendedActions: ['先写公式'],
    },
    { nodeId: 'same', title: '韦达定理', subjectId: 'math', masteryScore: 0.5 },
  ],
  evidenceItems: [
    { sourceFileId: 'f1', prompt: '解 x > -3', isCorrect: false, knowledgeNodeIds: ['weak'] },
    { sourceFileId: 'f1', itemLabel: '第 2 题', diagnosis: '漏看条件', errorTypes: ['reading', 'careless'] },
    { sourceFileId: 'f1', itemLabel: '第 3 题', isCorrect: true },
    { sourceFileId: 'f1', itemLabel: '第 4 题', errorTypes: ['careless'], score: 7, maxScore: 0 },
  ],
  practiceItems: [
    { practiceId: 'p1', knowledgeNodeIds: ['weak'], prompt: '求 $k$', answer: '$9$', explanation: '见公式' },
    { practiceId: 'p2', knowledgeNodeIds: ['gone'], prompt: '证明', answer: '略' },
  ],
}

test('an empty wiki gets the five core pages, which say what is missing', () => {
  const pages = analysisPages({})
  expect([...pages.keys()]).toEqual([
    'diagnosis_report',
    'source_review',
    'mistake_notebook',
    'knowledge_card',
    'review_plan',
  ])
  expect(pages.get('diagnosis_report')).toMatchObject({ pageId: 'w-diagnosis_report', knowledgeNodeIds: [] })
  // The full text is compared, which covers each fallback and also the blank lines between
  // sections.
  expect(pages.get('diagnosis_report')?.content).toBe(`## 这页怎么用
- 先看最薄弱的 3 个知识点，不要同时补太多。
- 每个结论都回到代表性证据核对，再决定训练重点。
- 读完后再进入错题整理和复习路线页面。

## 学习者画像
- 年级：未填写
- 学习目标：未填写
- 当前资料数：0

## 最需要优先处理的薄弱点
暂无足够证据生成薄弱点。

## 错因分布
暂无错因统计。

## 代表性证据
暂无代表性证据。

## 下一步训练建议
- 先补充更多试卷、作业或批改反馈。`)
})

test('pages take the weakest nodes first, and keep a name from breaking a heading or a table', () => {
  const pages = analysisPages(algebra)
  // The nodes "even" and "same" both have a mastery of 0.5 and keep the order in which they were
  // given.
  expect(pages.get('diagnosis_report')?.knowledgeNodeIds).toEqual(['weak', 'even', 'same'])
  // The line break in the title has become a space, so its "##" can't start a heading. Careless is
  // counted in the second and fourth items and reading only in the second, which gives 2 and 1.
  expect(pages.get('diagnosis_report')?.content).toContain(`
1. **判别式 ## 与根**（数学，掌握度 13%）：需要继续复盘。 主要错因：粗心/执行错误、审题/信息提取不足
2. **因式分解**（数学，掌握度 50%）：需要继续复盘。
3. **韦达定理**（数学，掌握度 50%）：需要继续复盘。

## 错因分布
| 错因 | 次数 |
|---|---:|
| 粗心/执行错误 | 2 |
| 审题/信息提取不足 | 1 |

## 代表性证据
- 证据 1：解 x > -3
- 第 2 题：漏看条件（审题/信息提取不足、粗心/执行错误）
`)
  // All four evidence items cite f1. The second source is indexed but has no evidence, and the
  // third isn't indexed, so the two gaps get different reasons.
  expect(pages.get('source_review')?.content).toContain(`
| 期中｜试卷 甲 | indexed | 4 |
| 讲义 | indexed | 0 |
| 作业 | stale | 0 |

## 当前缺口
- 讲义：已接入但还没有形成可引用证据
- 作业：尚未准备完成`)
  // Of the two prerequisites only "even" exists, so the line names one title and leaves out
  // "gone".
  expect(pages.get('knowledge_card')?.content).toContain(`

### 要点 1：判别式 ## 与根
- 科目：数学
- 掌握度：13%
- 主要问题：需要继续复盘。
- 高频错因：粗心/执行错误、审题/信息提取不足
- 前置知识：因式分解
- 修正动作：先写公式

### 要点 2：因式分解`)
})

test('the notebook holds wrong answers, and those that name a cause', () => {
  const { content = '' } = analysisPages(algebra).get('mistake_notebook') ?? {}
  // The third item is correct and names no cause, so it is left out and the fourth becomes mistake
  // 3. The parser returns second and third level headings in one flat list.
  expect(parseWikiPageMarkdown(content).sections.map(({ title }) => title)).toEqual([
    '这页怎么用',
    '高优先错题',
    '错题 1',
    '错题 2：第 2 题',
    '错题 3：第 4 题',
  ])
  // The first item is marked wrong but has no error types, which is enough for the notebook and
  // shows the fallback for the cause.
  expect(content).toContain(`- 错因：未标注\n- 题目/任务：解 x > -3`)
  // An empty string between two block breaks leaves four line breaks in a row.
  expect(content).toContain('优先训练清单。\n\n\n\n## 高优先错题')
})

test('extensions follow the given plan, else the rules', () => {
  // An empty plan still counts as given, so no extension is added to the five core pages.
  expect(analysisPages(algebra, { planItems: [] }).size).toBe(5)
  const pages = analysisPages(algebra)
  // The first five keys are the core pages, so the slice leaves the extensions that the rules
  // chose for this fixture.
  expect([...pages.keys()].slice(5)).toEqual([
    'key_points_summary',
    'error_type_analysis',
    'knowledge_framework',
  ])
  // The item p2 names only a node that doesn't exist, so it isn't linked and stays out of the
  // review plan.
  expect(pages.get('review_plan')?.practiceItemIds).toEqual(['p1'])
})

test('every kind of page can be written from a full and from an empty wiki', () => {
  for (const content of [algebra, {}]) {
    const wiki = wikiOf({ ...content, learnerProfile: { goals: '期末冲刺，补基础' } })
    const { knowledgeNodes, evidenceItems, practiceItems } = wiki
    // Enabling each blueprint brings in the pages that the rules would leave out for these two
    // wikis.
    const planItems = learningDiagnosisPageBlueprints.map((page) => ({ ...page, enabled: true, reasons: [] }))
    const pages = buildLearningDiagnosisAnalysisPages({
      wiki,
      knowledgeNodes,
      evidenceItems,
      practiceItems,
      compiledAt: 5,
      planItems,
    })
    // Five core pages and eleven extensions. The practice pack is enabled too, but this builder
    // skips it.
    expect(pages).toHaveLength(16)
    for (const { content, title } of pages) {
      // Some pages put one line break after the heading and others two, so the pattern accepts
      // either.
      expect(content, title).toMatch(/^## 这页怎么用\n+- /)
      // These are the traces that a missing value, a failed calculation or an object leaves in a
      // template string.
      expect(content, title).not.toMatch(/undefined|NaN|\[object/)
    }
  }
})

test('the practice pack holds its questions with their answers', () => {
  const { knowledgeNodes, practiceItems } = wikiOf(algebra)
  const page = buildLearningDiagnosisPracticePage({
    wiki: { wikiId: 'w' },
    knowledgeNodes,
    practiceItems,
    compiledAt: 5,
  })
  // The node ids are those named by the questions, so "gone" is kept here although no such node
  // exists.
  expect(page).toMatchObject({ knowledgeNodeIds: ['weak', 'gone'], practiceItemIds: ['p1', 'p2'] })
  // The second question has no node to take a title from, so its heading is only a number. It also
  // has no explanation, while the first shows one after a blank line.
  expect(page.content).toContain(`移出本周重点。



## 训练 1：判别式 ## 与根
- 科目：其他
- 难度：standard
- 题型：short_answer
求 $k$
### 答案与解析
$9$

见公式

## 训练 2
- 科目：其他`)
})

test('a week with one weak point has fewer days, and follows the practice', () => {
  const { knowledgeNodes } = wikiOf({ knowledgeNodes: [{ nodeId: 'n', title: '函数' }] })
  // Reduces each day to its number and task texts, with a tick before a finished task, so that a
  // whole week can be compared at once.
  const details = (days: ReturnType<typeof buildLearningDiagnosisReviewPlan>) =>
    days.map(({ day, tasks }) => [day, ...tasks.map(({ detail, done }) => (done ? `✓ ${detail}` : detail))])
  // With a single weak point days 2 and 3 are absent, and the later days keep their numbers.
  // Without practice the tasks name general amounts, and the summary counts 0 of 1.
  expect(details(buildLearningDiagnosisReviewPlan(knowledgeNodes, []))).toEqual([
    [1, '重读 函数 的定义、方法和易错点。', '完成 1 到 2 道变式题。'],
    [4, '把本周重复出现的错因写成 3 条结论。', '复做 2 道本周最容易错的题。'],
    [5, '完成 3 道跨知识点训练。', '写下今天比第 1 天明显进步的 2 个点。'],
    [6, '在规定时间内完成 2 道复测题。', '快速回看 1 页知识卡，补遗漏点。'],
    [7, '总结本周已完成 0/1 道训练题的结果。', '把仍然不稳的 1 到 2 个知识点列为下周重点。'],
  ])

  // One completed question linked to the node lowers the amounts in the tasks to 1 and marks those
  // tasks as done.
  const { practiceItems } = wikiOf({
    practiceItems: [{ prompt: '题', answer: '答', knowledgeNodeIds: ['n'], status: 'completed' }],
  })
  // The day numbers are dropped, since the case above already checks them.
  expect(
    details(buildLearningDiagnosisReviewPlan(knowledgeNodes, practiceItems)).map(([, ...rest]) => rest),
  ).toEqual([
    ['重读 函数 的定义、方法和易错点。', '✓ 完成 1 道相关训练题。'],
    ['把本周重复出现的错因写成 3 条结论。', '✓ 复做 1 道本周最容易错的题。'],
    ['完成 3 道跨知识点训练。', '写下今天比第 1 天明显进步的 2 个点。'],
    ['✓ 在规定时间内完成 1 道复测题。', '快速回看 1 页知识卡，补遗漏点。'],
    ['总结本周已完成 1/1 道训练题的结果。', '把仍然不稳的 1 到 2 个知识点列为下周重点。'],
  ])
})

test('pages that a model planned fill what it left out', () => {
  // The phase gives a title, a task and an output. Its goal and focus are filled in, as are the
  // overall goal, the key points and the rhythm.
  expect(
    buildStudyPlanMarkdown({ phases: [{ title: '打基础', tasks: ['读第 1 章'], output: '提纲' }] }),
  ).toBe(`## 这页怎么用
- 先按阶段执行，不要同时推进所有任务。
- 每一阶段结束后回到资料核对，确认是否真的覆盖到当前目标。
- 原始资料不会被修改，页面只是基于资料生成的工作区结果。
## 当前目标
根据当前资料完成阶段复习。
## 阶段安排
### 阶段 1：打基础
- 目标：梳理当前章节重点。
- 关注点：按资料结构推进。
- 任务：读第 1 章
- 交付结果：提纲
## 核心要点
- 暂无额外提炼要点。
## 建议节奏
- 每完成一个阶段，就回看一次资料并收束重点。`)
  // Without any phases a default plan appears, and its third phase is checked here.
  expect(buildStudyPlanMarkdown({})).toContain('### 阶段 3：安排回看与复测\n- 任务：按时间重新回看重点资料。')
  expect(buildStudyKeyPointsMarkdown([])).toContain('\n\n## 核心要点\n- 暂无提炼结果。')
  // The missing goal is filled with the section title, and the missing explanation of the point
  // with a general sentence.
  expect(
    buildSectionKnowledgeMarkdown({
      sectionTitle: '第一节',
      knowledgePoints: [{ title: '根', checkQuestion: '几个？' }],
    }),
  ).toContain(`## 小节目标
第一节
## 小节概览
围绕这一小节完成知识点梳理和配套复习。
## 核心知识点
### 根
先理解定义、规则和常见用法。
- 自查问题：几个？
## 复习动作
- 先完成本节复习，再进入配套练习。`)
})

// A maximum of 0 can't form a fraction, so only the score is written. Without a score the maximum
// is ignored.
test.each([
  [7, 10, '7/10'],
  [7, 0, '7'],
  [undefined, 10, '未记录'],
])('writes the score %s of %s as %s', (score, maxScore, text) => {
  expect(formatScore(score, maxScore)).toBe(text)
})
