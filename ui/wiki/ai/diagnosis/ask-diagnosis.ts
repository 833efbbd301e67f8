/*
 * Asks the model for weak points, the evidence for them and a report, based on retrieved passages.
 * The schema fixes the form of the answer, while the payload carries the learner's profile, the
 * subjects and an index of the files that evidence should refer to. The answer still links records
 * by title and has no record ids, which are added when it is converted.
 */
import { z } from 'zod/mini'
import type { RetrievalHit } from '../../../../bridge/ai'
import { errorLabels, type WikiRecord } from '../../record'
import type { ReadyFile } from '../../store/sources'
import { type Asker, ask, flag, number, oneOf, records, requireValue, text, texts } from '../asking'
import { describeSubjects, toFileIndex } from '../learner'

const diagnosis = z.object({
  knowledgeNodes: records({
    title: text,
    subjectId: text,
    nodeType: oneOf(['knowledge', 'skill', 'habit']),
    description: text,
    masteryScore: number,
    wrongCount: number,
    correctCount: number,
    dominantErrorTypes: texts,
    recommendedActions: texts,
    prerequisiteTitles: texts,
    relatedTitles: texts,
  }),
  evidenceItems: records({
    sourceFileId: text,
    sourceFileName: text,
    subjectId: text,
    itemLabel: text,
    prompt: text,
    learnerAnswer: text,
    teacherFeedback: text,
    isCorrect: flag,
    score: number,
    maxScore: number,
    errorTypes: texts,
    knowledgeTitles: texts,
    diagnosis: text,
    locator: text,
    confidence: number,
  }),
  reportTitle: text,
  reportSummary: text,
})

export type DiagnosisAnswer = z.output<typeof diagnosis>

export async function askDiagnosis(
  asker: Asker,
  wiki: WikiRecord,
  files: ReadyFile[],
  hits: RetrievalHit[],
): Promise<DiagnosisAnswer> {
  const subjects = describeSubjects(wiki)
  // Writes pairs as id=label, so that the model sees the meaning of an id but can answer with the
  // id itself.
  const name = (entries: [id: string, label: string][]) =>
    entries.map(([id, label]) => `${id}=${label}`).join('、')
  // The numbers of weak points and evidence items are requests in the prompt. The schema sets no
  // such bounds, so later code must cope with shorter and longer lists.
  const answer = await ask(asker, {
    prompt: [
      '请根据资料，为个人学习诊断知识库生成结构化诊断。',
      '任务不是代替老师做最终评分，而是从试卷、作业、批注和笔记中找出薄弱点、错因和后续训练方向。',
      `允许科目：${name(subjects.map(({ id, label }) => [id, label]))}`,
      `错因枚举：${name(Object.entries(errorLabels))}`,
      '要求：knowledgeNodes 返回 3 到 10 个薄弱点；evidenceItems 返回 5 到 20 条代表性证据；所有 sourceFileId 必须来自 fileIndex；masteryScore 越低代表越薄弱。',
    ],
    system:
      'You extract grounded learning diagnostics for a local personal wiki. Use only provided evidence and return strict JSON.',
    payload: {
      learnerProfile: wiki.learnerProfile,
      subjects,
      fileIndex: toFileIndex(files),
      retrievalChunks: hits,
    },
    maxChars: 36_000,
    schema: diagnosis,
  })
  // An answer without a weak point counts as empty, even if it has evidence. Evidence may be
  // missing without an error.
  return requireValue(
    answer,
    { failed: 'Diagnosis failed', empty: '诊断结果为空。' },
    ({ knowledgeNodes }) => knowledgeNodes.length === 0,
  )
}
