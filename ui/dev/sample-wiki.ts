// A learning wiki in the library in memory, with a page of every kind: `?questions=1000` fills its practice.
import type { Classify } from '../common/types'
import { buildLearningDiagnosisAnalysisPages, buildLearningDiagnosisPracticePage } from '../wiki/pages'
import {
  learningDiagnosisPageBlueprints,
  normalizeWiki,
  type PracticeType,
  type WikiRecord,
  type WikiSourceStatus,
} from '../wiki/record'
import type { FakeLibrary } from './fake-library'

const DAY_MS = 86_400_000

interface SampleSource {
  fileId: string
  name: string
  classify: Classify
  status: WikiSourceStatus
  error?: string
}

const files: SampleSource[] = [
  { fileId: 'exam', name: '第二次期中试卷（已批改）.pdf', classify: 'pdf', status: 'indexed' },
  {
    ...{ fileId: 'book', classify: 'pdf', status: 'indexed' },
    name: '代数基础：第四章讲义，二次方程与二次函数的综合应用，教师用书（修订版）.pdf',
  },
  {
    ...{ fileId: 'photo', name: '第九周作业（照片）.jpg', classify: 'image', status: 'failed' },
    error: '未能提取文件正文内容',
  },
  { fileId: 'notes', name: '课堂笔记.md', classify: 'md', status: 'stale' },
]

const topics = [
  ['韦达定理', '已知两根求对称式时，常把 $-2ab$ 的符号写反。', 'careless', 'application'],
  ['判别式与根的个数', '忘记二次项系数 $a \\ne 0$ 的前提。', 'concept'],
  ['配方法', '配方后常数项没有乘回系数，例如 $2x^2+8x=2(x+2)^2-8$。', 'application', 'careless'],
  ['二次函数的图像与性质，以及它在实际问题中的应用和建模', '读图时只看顶点，漏看开口方向。', 'reading'],
  ['因式分解', '十字相乘时两数之和与积对不上。', 'memory'],
] as const

const questions: [prompt: string, answer: string, explanation: string, type: PracticeType][] = [
  [
    '方程 $x^2 - 5x + 3 = 0$ 的两根为 $a$ 和 $b$。不解方程，求 $a^2 + b^2$。',
    '$(a+b)^2 - 2ab = 25 - 6 = 19$',
    '和、积、恒等式各一分。',
    'worked_solution',
  ],
  ['当 $k$ 取何值时，$x^2 + 6x + k = 0$ 恰有一个根？', '$k = 9$', '恰有一个根说明 $36 - 4k = 0$。', 'blank'],
  [
    '下列哪个方程没有实数根？\n\nA. $x^2 - 1 = 0$\n\nB. $x^2 + x + 1 = 0$\n\nC. $x^2 = 0$',
    'B',
    '$\\Delta = 1 - 4 < 0$。',
    'choice',
  ],
]

export function addSampleWiki(library: FakeLibrary, workspaceId: string, questionCount: number) {
  const now = Date.now()
  const wiki = normalizeWiki({
    wikiId: 'algebra',
    name: '代数，秋季学期',
    workspaceId,
    learnerProfile: { gradeLevel: '九年级', goals: '期末冲刺，先补基础' },
    sources: files.map(({ fileId, name, status, error }) => ({
      ...{ fileId, fileName: name, status, error, subjectId: 'math', workspaceId, path: `/${name}` },
      ...(status !== 'failed' && { lastIndexedAt: now - DAY_MS, chunkCount: 42 }),
    })),
    sourceFileIds: files.map(({ fileId }) => fileId),
    knowledgeNodes: topics.map(([title, description, ...errors], index) => ({
      ...{ nodeId: `node-${index}`, title, description, subjectId: 'math', dominantErrorTypes: errors },
      masteryScore: 0.31 + index * 0.12,
      evidenceCount: 3,
      recommendedActions: ['先写公式，再代入数值', '做完后逐项检查符号'],
      prerequisiteNodeIds: index ? [`node-${index - 1}`] : [],
      relatedNodeIds: [`node-${(index + 2) % topics.length}`],
      masteryHistory: [4, 3, 2, 1].map((days) => ({
        timestamp: now - days * DAY_MS,
        masteryScore: 0.3 + index * 0.12 - days * 0.05 + (days % 2) * 0.04,
      })),
    })),
    evidenceItems: topics.flatMap(([title, diagnosis, ...errorTypes], index) =>
      [1, 2].map((part) => ({
        ...{
          evidenceId: `e-${index}-${part}`,
          sourceFileId: part === 1 ? 'exam' : 'photo',
          diagnosis,
          errorTypes,
        },
        itemLabel: `第 ${index * 2 + part} 题`,
        prompt: `${title}：若 $x > -3$，求 $x^2 - ${index + 2}x$ 的最小值。`,
        knowledgeNodeIds: [`node-${index}`],
        isCorrect: part === 2 && index === 4,
        ...{ score: part + 1, maxScore: 6 },
        teacherFeedback: part === 1 ? '步骤要写完整。' : undefined,
      })),
    ),
    practiceItems: Array.from({ length: questionCount }, (_, index) => {
      const [prompt, answer, explanation, practiceType] = questions[index % questions.length] ?? []
      return {
        ...{ practiceId: `p-${index}`, prompt, answer, explanation, practiceType, subjectId: 'math' },
        knowledgeNodeIds: [`node-${index % topics.length}`],
        difficulty: ['standard', 'foundation', 'challenge'][index % 3],
        ...(index === 0 && {
          ...{
            status: 'completed',
            submittedAnswer: 'a + b = 5，ab = 3\na² + b² = (a + b)² + 2ab\n= 25 + 6 = 31',
          },
          ...{ lastScore: 0.4, lastIsCorrect: false, lastReviewedAt: now - DAY_MS },
          reviewNote: '和与积都对，但应减去 $2ab$，而不是加上。',
        }),
      }
    }),
    generationRequests: [
      {
        ...{
          requestId: 'run',
          title: '我在哪里丢分？',
          status: 'completed',
          workflowId: 'mixed_score_boost',
        },
        prompt: '我在哪里丢分？结合两次期中和第四章二次方程，给我一周的练习。',
        note: '有 2 个片段未能读取。',
        createdAt: now - DAY_MS,
      },
    ],
  })
  library.addFiles(
    workspaceId,
    ...files.map(({ fileId, name, classify }) => ({
      fileId,
      name,
      classify,
      path: `/${name}`,
      cTime: now - 2 * DAY_MS,
    })),
  )
  library.shelf(workspaceId).wikis.set(wiki.wikiId, { ...wiki, pages: pagesOf(wiki, now) })
}

function pagesOf(wiki: WikiRecord, compiledAt: number) {
  const { knowledgeNodes, evidenceItems, practiceItems } = wiki
  const planItems = learningDiagnosisPageBlueprints.map((blueprint) => ({
    ...{ ...blueprint, enabled: true, reasons: [] },
  }))
  const note = {
    ...{ pageId: 'note', title: '我的笔记', pageKind: 'manual_note', summary: '自己整理的公式。' },
    content:
      '先记住 $x = \\frac{-b \\pm \\sqrt{b^2-4ac}}{2a}$。\n\n## 易错点\n\n| 情形 | 注意 |\n|---|---|\n| $a<0$ | 开口向下 |\n\n- [x] 判别式\n- [ ] 韦达定理\n\n```js\nconst d = b * b - 4 * a * c\n```',
  }
  return [
    ...buildLearningDiagnosisAnalysisPages({
      ...{ wiki, knowledgeNodes, evidenceItems, practiceItems, planItems, compiledAt },
    }),
    buildLearningDiagnosisPracticePage({ wiki, knowledgeNodes, practiceItems, compiledAt }),
    note,
  ].map((page) =>
    page.pageId === 'note' ? page : { ...page, pageGroupId: 'run', pageGroupTitle: '我在哪里丢分？' },
  )
}
