// The answers of a model to the questions of the learning wiki. The schema in a request identifies the question.

type Answer = Record<string, unknown>

/** Each question is named after a property that only its schema has. */
export type LearningQuestion = keyof typeof answers

/** Returns undefined for the schema of another feature. */
export const learningQuestionOf = (schema: { properties?: object } = {}): LearningQuestion | undefined =>
  Object.keys(schema.properties ?? {}).find((name): name is LearningQuestion => name in answers)

/** `context` is all that the model was sent. */
export const answerLearningQuestion = (question: LearningQuestion, context: string): Answer =>
  answers[question](context)

/**
 * The keys serve both as the type `LearningQuestion` and as the lookup at run time. A new key must
 * be a property that no other question's schema has, because the first property of a schema that
 * is found here decides.
 */
const answers = {
  // Each evidence item names one node in `knowledgeTitles`, so the two lists have to use the same
  // titles. The scores are 0.3 and 0.4, the prompts 1/2 + 1/3 and 1/2 + 1/4. Both items cite the
  // first file found in the context.
  knowledgeNodes: (context: string): Answer => ({
    knowledgeNodes: ['分数加法', '一元方程'].map((title, index) => ({
      title,
      subjectId: 'math',
      nodeType: 'knowledge',
      description: `${title}不稳定`,
      masteryScore: 0.3 + index / 10,
      wrongCount: 2,
      correctCount: 1,
      dominantErrorTypes: ['concept'],
      recommendedActions: [`重做${title}`],
      prerequisiteTitles: [],
      relatedTitles: [],
    })),
    evidenceItems: ['分数加法', '一元方程'].map((title, index) => ({
      sourceFileId: fileIdIn(context),
      sourceFileName: '试卷',
      subjectId: 'math',
      itemLabel: `${index + 1}`,
      prompt: `1/2 + 1/${index + 3} = ?`,
      learnerAnswer: '2/5',
      teacherFeedback: '通分',
      isCorrect: false,
      score: 0,
      maxScore: 5,
      errorTypes: ['concept'],
      knowledgeTitles: [title],
      diagnosis: '分母直接相加',
      locator: 'page 1',
      confidence: 0.9,
    })),
    reportTitle: '期中诊断',
    reportSummary: '分数运算最弱。',
  }),
  recommendations: (): Answer => ({
    recommendations: [{ pageKind: 'stage_score_review', enabled: true, reason: '有阶段试卷', priority: 1 }],
  }),
  // Answers for a single fragment of a book, with exactly one candidate, named by `chapterOf`.
  chapterCandidates: (context: string): Answer => {
    const chapter = chapterOf(context)
    return {
      chunkSummary: `${chapter}的内容`,
      coverageHint: chapter,
      chapterCandidates: [{ title: chapter, summary: `${chapter}概要`, knowledgeClues: ['定义'] }],
    }
  },
  // Collects the titles in the supplied context, without duplicates and in order of first
  // appearance. `chunkIndexes` is the position in that list, not the real fragment: for the titles
  // A, A, B, chapter B gets 2. Without any title the list is empty.
  chapters: (context: string): Answer => ({
    summary: '整本书',
    chapters: [...new Set(afterQuestion(context).match(/(?<="title":")[^"]+/g))].map((title, index) => ({
      title,
      summary: `${title}概要`,
      knowledgeClues: ['定义'],
      chunkIndexes: [index + 1],
      coverageNote: '',
    })),
  }),
  planTitle: (): Answer => ({
    planTitle: '两周计划',
    planSummary: '先补后练',
    phases: [],
    keyPoints: ['通分'],
    weeklyRhythm: [],
  }),
  // The exercise of a section refers to its knowledge point by title, so both strings have to stay
  // equal.
  sections: (): Answer => ({
    overviewTitle: '复习路线',
    overviewSummary: '按章节推进。',
    keyPoints: ['先通分再相加'],
    phases: [{ title: '第一周', goal: '打基础', focus: '定义', tasks: ['重读'], output: '笔记' }],
    sections: ['分数', '方程'].map((sectionTitle) => ({
      sectionTitle,
      summary: `${sectionTitle}的要点`,
      reviewTasks: ['默写定义'],
      knowledgePoints: [
        {
          title: `${sectionTitle}的定义`,
          explanation: '$\\frac{1}{2}$',
          reviewTip: '举例',
          checkQuestion: '它是什么？',
          prerequisiteTitles: [],
        },
      ],
      exercises: [
        {
          knowledgeTitles: [`${sectionTitle}的定义`],
          practiceType: 'short_answer',
          difficulty: 'standard',
          prompt: `什么是${sectionTitle}？`,
          answer: `${sectionTitle}是……`,
          explanation: '',
          rubric: '完整',
        },
      ],
    })),
  }),
  // Two practices for each node, four in all. `nodeTitle` has to match the titles given under
  // `knowledgeNodes`.
  practices: (): Answer => ({
    practices: ['分数加法', '一元方程'].flatMap((nodeTitle) =>
      [1, 2].map((number) => ({
        nodeTitle,
        subjectId: 'math',
        practiceType: 'short_answer',
        difficulty: 'standard',
        prompt: `${nodeTitle}练习 ${number}`,
        answer: '5/6',
        explanation: '通分后相加',
        rubric: '步骤',
      })),
    ),
  }),
  // Marks every practice in the context as correct, in the order of the ids. An id that occurs
  // twice gets two results. Only JSON without a space after the colon is recognised.
  results: (context: string): Answer => ({
    results: [...context.matchAll(/"practiceId":"([^"]+)"/g)].map(([, practiceId]) => ({
      practiceId,
      isCorrect: true,
      score: 0.9,
      feedback: '步骤完整。',
    })),
  }),
}

/** Returns the name of the chapter in a book's fragment, or its first line if it names none. */
export function chapterOf(context: string): string {
  // Accepts the key with or without quotes. The value may contain escaped quotes, and it stays
  // escaped, so a line break in it is still a backslash and an "n". Without a match the text is
  // empty, and so is the result.
  const [, text = ''] = /"?chunkText"?: ?"((?:[^"\\]|\\.)*)"/.exec(context) ?? []
  // "第 3 章 分数" gives "第 3 章", and "Intro\nText" gives "Intro". The split looks for the two escaped
  // characters, not for a real line break.
  return /第 \d+ 章/.exec(text)?.[0] ?? text.split('\\n', 1).join()
}

/** Cuts off the instructions before the question, because they name chapters as well. */
const afterQuestion = (context: string) => context.slice(context.lastIndexOf('Supplemental context') + 1)

/**
 * Looks for a JSON property first, then for a list line such as "- name (id)", of which it takes
 * the last parentheses. Only the first file counts.
 */
const fileIdIn = (context: string) =>
  /"fileId":"([^"]+)"/.exec(context)?.[1] ?? /^- .* \((.+)\)$/m.exec(context)?.[1] ?? ''
