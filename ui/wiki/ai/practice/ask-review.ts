/*
 * Asks a model to grade a learner's answers against reference answers and rubrics. The answers are
 * first divided into parts of limited size, and each part is then sent as one question. Both steps
 * use the same payload function and limit, so what is measured is what is sent.
 */
import { z } from 'zod/mini'
import { isRecord } from '../../../../base/values'
import type { LearnerProfile } from '../../record'
import type { AnsweredItem } from '../../store/practice'
import {
  type Answer,
  type Asker,
  ask,
  countChars,
  flag,
  number,
  preprocess,
  readNumber,
  records,
  text,
} from '../asking'

const MAX_CHARS = 32_000

const review = z.object({
  results: preprocess(
    // An unreadable score such as "high" is no grade, while a missing score counts as 0.
    (results) => (Array.isArray(results) ? results.filter(hasReadableScore) : []),
    records({ practiceId: text, isCorrect: flag, score: number, feedback: text }),
  ),
})

/**
 * Treats null like a missing score. The filter looks this constant up only when a reply is parsed,
 * so it may stand below the schema.
 */
const hasReadableScore = (result: unknown) =>
  isRecord(result) && ((result.score ?? undefined) === undefined || readNumber(result.score) !== undefined)

export type ReviewAnswer = Answer<z.output<typeof review>>

export const askReview = (
  asker: Asker,
  learnerProfile: LearnerProfile,
  answered: AnsweredItem[],
): Promise<ReviewAnswer> =>
  ask(asker, {
    prompt: [
      '请评审学习者的练习作答。',
      '每题根据参考答案和评分要点，判断是否掌握并给出 0 到 1 的得分。',
      'score 表示掌握程度：0=完全不会，1=完全掌握。',
      'feedback 用中文指出作答中最重要的问题或进步，不要重复题目。',
    ],
    system: 'You review learner answers against reference answers and rubrics. Return strict JSON only.',
    payload: toPayload(learnerProfile, answered),
    maxChars: MAX_CHARS,
    schema: review,
  })

const toPayload = (learnerProfile: LearnerProfile, answered: AnsweredItem[]) => ({
  learnerProfile,
  practices: answered.map(({ item, answer }) => ({
    practiceId: item.practiceId,
    subjectId: item.subjectId,
    practiceType: item.practiceType,
    difficulty: item.difficulty,
    prompt: item.prompt,
    referenceAnswer: item.answer,
    explanation: item.explanation,
    rubric: item.rubric,
    learnerAnswer: answer,
    knowledgeNodeIds: item.knowledgeNodeIds,
  })),
})

/** Divides the answers among several questions when they don't fit into one, so that no answer is truncated. */
export function splitIntoReviews(learnerProfile: LearnerProfile, answered: AnsweredItem[]): AnsweredItem[][] {
  const parts: AnsweredItem[][] = []
  for (const one of answered) {
    const last = parts.at(-1)
    // Measures the whole payload, including the profile that each part repeats. If two answers fit
    // and a third doesn't, the parts hold two and one. An answer too long by itself still gets a
    // part.
    if (last && countChars(toPayload(learnerProfile, [...last, one])) <= MAX_CHARS) last.push(one)
    else parts.push([one])
  }
  return parts
}
