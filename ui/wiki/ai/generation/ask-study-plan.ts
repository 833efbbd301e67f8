/*
 * Asks the model for a review plan with phases, key points and a weekly rhythm, straight from
 * retrieved passages. No diagnosis is needed first, so the payload has no weak points.
 */
import { z } from 'zod/mini'
import type { RetrievalHit } from '../../../../bridge/ai'
import type { WikiRecord } from '../../record'
import type { ReadyFile } from '../../store/sources'
import { type Asker, ask, requireValue, text, texts } from '../asking'
import { describeSubjects, toFileIndex } from '../learner'
import { phases } from './phases'

/**
 * The phases have the same form as in the answer for study pages.
 */
const studyPlan = z.object({
  planTitle: text,
  planSummary: text,
  phases,
  keyPoints: texts,
  weeklyRhythm: texts,
})

export async function askStudyPlan(asker: Asker, wiki: WikiRecord, files: ReadyFile[], hits: RetrievalHit[]) {
  const answer = await ask(asker, {
    prompt: [
      '请直接根据当前资料生成复习计划，不需要先做学习诊断。',
      '教材和讲义请按章节和阶段安排复习。',
      '资料中的试卷或笔记可以作为辅助，但主要输出仍然是复习计划。',
      '内容必须可以执行，不要给空泛的建议。',
    ],
    system: 'You generate a grounded study plan from local materials. Return strict JSON only.',
    payload: {
      workspaceIntent: wiki.workspaceIntent,
      learnerProfile: wiki.learnerProfile,
      subjects: describeSubjects(wiki),
      fileIndex: toFileIndex(files),
      retrievalChunks: hits,
    },
    maxChars: 32_000,
    schema: studyPlan,
  })
  // The title decides whether there is a plan, as the page made from it takes its title from here.
  // Empty lists are accepted.
  return requireValue(
    answer,
    { failed: 'Study plan generation failed', empty: '复习计划结果为空。' },
    ({ planTitle }) => !planTitle,
  )
}
