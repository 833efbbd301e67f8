// A learning wiki with a page of every kind, for tests and for looking at pages. `?questions=1000` sets the number of
// exercises.
import type { Classify } from '../common/types'
import { buildLearningDiagnosisAnalysisPages, buildLearningDiagnosisPracticePage } from '../wiki/pages'
import {
  learningDiagnosisPageBlueprints,
  normalizeWiki,
  type WikiRecord,
  type WikiSourceStatus,
} from '../wiki/record'
import type { FakeLibrary } from './fake-library'

/**
 * Builds a wiki about algebra from fixed texts, in sizes the caller chooses, and can put it into a
 * library together with its source documents. Nodes, evidence and exercises are made by index and
 * refer to each other by ids such as `node-0`, so the id patterns must agree between the
 * functions. The record is first normalised without pages, the page builders read that result, and
 * a second pass adds their pages and the notes.
 */
const DAY_MS = 86_400_000

interface SampleFile {
  fileId: string
  name: string
  classify: Classify
  status: WikiSourceStatus
  error?: string
}

/**
 * Covers three states of a source: indexed, failed and stale. The evidence names 'exam' and
 * 'photo' by id, so these two must stay.
 */
const files: SampleFile[] = [
  { fileId: 'exam', name: '第二次期中试卷（已批改）.pdf', classify: 'pdf', status: 'indexed' },
  {
    fileId: 'book',
    classify: 'pdf',
    status: 'indexed',
    name: '代数基础：第四章讲义，二次方程与二次函数的综合应用，教师用书（修订版）.pdf',
  },
  {
    fileId: 'photo',
    name: '第九周作业（照片）.jpg',
    classify: 'image',
    status: 'failed',
    error: '未能提取文件正文内容',
  },
  { fileId: 'notes', name: '课堂笔记.md', classify: 'md', status: 'stale' },
]

/**
 * The length of this list is also the default number of nodes and, doubled, the number of evidence
 * items.
 */
const topics = [
  {
    title: '韦达定理',
    description: '求对称式时常把 $-2ab$ 的符号写反。',
    errors: ['careless', 'application'],
  },
  { title: '判别式与根的个数', description: '忘记二次项系数 $a \\ne 0$ 的前提。', errors: ['concept'] },
  { title: '配方法', description: '常数项没有乘回系数：$2x^2+8x=2(x+2)^2-8$。', errors: ['application'] },
  {
    title: '二次函数的图像与性质，以及它在实际问题中的应用和建模',
    description: '读图时只看顶点，漏看开口方向。',
    errors: ['reading', 'careless'],
  },
  {
    title: '因式分解（Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft）',
    description: '十字相乘时两数之和与积对不上。',
    errors: ['memory'],
  },
]

/**
 * One exercise with a worked solution, one to fill in and one with choices. The first must keep
 * its place, because the graded attempt in `sampleQuestion` works with its numbers.
 */
const questions = [
  {
    prompt: '方程 $x^2 - 5x + 3 = 0$ 的两根为 $a$ 和 $b$。不解方程，求 $a^2 + b^2$。',
    answer: '$(a+b)^2 - 2ab = 25 - 6 = 19$',
    explanation: '和、积、恒等式各一分。',
    practiceType: 'worked_solution',
  },
  {
    prompt: '当 $k$ 取何值时，$x^2 + 6x + k = 0$ 恰有一个根？',
    answer: '$k = 9$',
    explanation: '恰有一个根说明 $36 - 4k = 0$。',
    practiceType: 'blank',
  },
  {
    prompt: '下列哪个方程没有实数根？\n\nA. $x^2 - 1 = 0$\n\nB. $x^2 + x + 1 = 0$\n\nC. $x^2 = 0$',
    answer: 'B',
    explanation: '$\\Delta = 1 - 4 < 0$。',
    practiceType: 'choice',
  },
]

/**
 * Backslashes are doubled for the template literal, so the renderer receives `\frac` and `\sqrt`.
 */
const NOTE = `先记住 $x = \\frac{-b \\pm \\sqrt{b^2-4ac}}{2a}$。

## 易错点

| 情形 | 注意 |
|---|---|
| $a<0$ | 开口向下 |

- [x] 判别式
- [ ] 韦达定理

\`\`\`js
const d = b * b - 4 * a * c
\`\`\``

/** Returns the item at this index of an endless repetition of the list. */
const repeated = <Item>(items: Item[], index: number) => items[index % items.length] as Item

interface SampleSize {
  questionCount: number
  nodeCount?: number
  /** The number of pages in addition to those of the diagnosis. */
  noteCount?: number
}

export function sampleWiki({
  questionCount,
  nodeCount = topics.length,
  noteCount = 1,
}: SampleSize): WikiRecord {
  const now = Date.now()
  // Has no pages yet, since the builders in `samplePages` need a `WikiRecord` to read from. A
  // failed source gets neither an index time nor a chunk count.
  const wiki = normalizeWiki({
    wikiId: 'algebra',
    name: '代数，秋季学期',
    learnerProfile: { gradeLevel: '九年级', goals: '期末冲刺，先补基础' },
    sourceFileIds: files.map(({ fileId }) => fileId),
    sources: files.map(({ name, ...file }) => ({
      ...file,
      fileName: name,
      subjectId: 'math',
      ...(file.status !== 'failed' && { lastIndexedAt: now, chunkCount: 42 }),
    })),
    knowledgeNodes: Array.from({ length: nodeCount }, (_, index) => sampleNode(index, nodeCount, now)),
    evidenceItems: Array.from({ length: 2 * topics.length }, (_, index) => sampleEvidence(index)),
    practiceItems: Array.from({ length: questionCount }, (_, index) => sampleQuestion(index, nodeCount, now)),
    generationRequests: [
      {
        requestId: 'run',
        title: '我在哪里丢分？',
        status: 'completed',
        workflowId: 'mixed_score_boost',
        prompt: '我在哪里丢分？结合两次期中和第四章二次方程，给我一周的练习。',
        note: '有 2 个片段未能读取。',
        createdAt: now - DAY_MS,
      },
    ],
  })
  // The first note has a plain title and later ones carry their index, so titles and ids stay
  // distinct.
  const notes = Array.from({ length: noteCount }, (_, index) => ({
    pageId: `note-${index}`,
    title: index ? `我的笔记 ${index}` : '我的笔记',
    pageKind: 'manual_note',
    summary: '自己整理的公式。',
    content: NOTE,
  }))
  return normalizeWiki({ ...wiki, pages: [...samplePages(wiki, now), ...notes] })
}

/** Adds the wiki and the documents that are its sources. */
export function addSampleWiki(library: FakeLibrary, workspaceId: string, questionCount: number) {
  const wiki = sampleWiki({ questionCount })
  // The ids are those in the wiki's `sourceFileIds`, so its sources can be found in the library. A
  // creation time of 1 makes them older than the documents `fill` adds at ordinary amounts.
  library.addFiles(
    workspaceId,
    ...files.map(({ fileId, name, classify }) => ({ fileId, name, classify, path: `/${name}`, cTime: 1 })),
  )
  library.shelf(workspaceId).wikis.set(wiki.wikiId, { ...wiki })
}

function sampleNode(index: number, nodeCount: number, now: number) {
  const { title, description, errors } = repeated(topics, index)
  // Rises evenly from 0.31 and stays below 0.81: five nodes get 0.31, 0.41, 0.51, 0.61 and 0.71.
  const masteryScore = 0.31 + (0.5 * index) / nodeCount
  // The history runs from four days ago to yesterday, each day back costing 0.05 and odd days
  // gaining 0.04. For a score of 0.31 that is 0.11, 0.20, 0.21 and 0.30. Each node requires the
  // one before it, which forms a chain, and relates to the one two places on, wrapping round: of
  // five, node 4 relates to node 1.
  return {
    nodeId: `node-${index}`,
    subjectId: 'math',
    description,
    masteryScore,
    dominantErrorTypes: errors,
    title: index < topics.length ? title : `${title} ${index}`,
    recommendedActions: ['先写公式，再代入数值', '做完后逐项检查符号'],
    prerequisiteNodeIds: index ? [`node-${index - 1}`] : [],
    relatedNodeIds: [`node-${(index + 2) % nodeCount}`],
    masteryHistory: [4, 3, 2, 1].map((days) => ({
      timestamp: now - days * DAY_MS,
      masteryScore: masteryScore - days * 0.05 + (days % 2) * 0.04,
    })),
  }
}

function sampleEvidence(index: number) {
  const { title, description, errors } = repeated(topics, index)
  // Each topic occurs twice: items 0 and 5 share one, the first from the exam and the second from
  // the photo. The node id wraps by the number of topics and not of nodes, so it needs at least as
  // many nodes as topics to point to an existing one.
  return {
    evidenceId: `evidence-${index}`,
    sourceFileId: index % 2 ? 'photo' : 'exam',
    itemLabel: `第 ${index + 1} 题`,
    diagnosis: description,
    errorTypes: errors,
    prompt: `${title}：若 $x > -3$，求 $x^2 - ${index + 2}x$ 的最小值。`,
    knowledgeNodeIds: [`node-${index % topics.length}`],
    isCorrect: false,
    score: 2,
    maxScore: 6,
    teacherFeedback: index % 2 ? '步骤要写完整。' : undefined,
  }
}

function sampleQuestion(index: number, nodeCount: number, now: number) {
  // An attempt at the first exercise that adds $2ab$ instead of subtracting it, so it reaches 25 +
  // 6 = 31 where the answer is 19. The note and the first topic describe the same slip.
  const graded = {
    status: 'completed',
    submittedAnswer: 'a + b = 5，ab = 3\na² + b² = (a + b)² + 2ab = 31',
    lastScore: 0.4,
    lastIsCorrect: false,
    lastReviewedAt: now - DAY_MS,
    reviewNote: '和与积都对，但应减去 $2ab$，而不是加上。',
  }
  // Spreading `false` adds nothing, so exercises after the first carry no attempt. Questions and
  // difficulties are both lists of three, so a given text always comes with the same difficulty.
  return {
    ...repeated(questions, index),
    practiceId: `question-${index}`,
    subjectId: 'math',
    knowledgeNodeIds: [`node-${index % nodeCount}`],
    difficulty: repeated(['standard', 'foundation', 'challenge'], index),
    ...(index === 0 && graded),
  }
}

function samplePages(wiki: WikiRecord, compiledAt: number) {
  const { knowledgeNodes, evidenceItems, practiceItems } = wiki
  // Every blueprint is turned on, so that none is left out of the plan.
  const planItems = learningDiagnosisPageBlueprints.map((page) => ({ ...page, enabled: true, reasons: [] }))
  const input = { wiki, knowledgeNodes, evidenceItems, practiceItems, planItems, compiledAt }
  // The practice page has its own builder and is put last. The group id 'run' equals the
  // `requestId` of the sample request, and the group title equals its title, so these must be
  // changed together.
  return [...buildLearningDiagnosisAnalysisPages(input), buildLearningDiagnosisPracticePage(input)].map(
    (page) => ({ ...page, pageGroupId: 'run', pageGroupTitle: '我在哪里丢分？' }),
  )
}
