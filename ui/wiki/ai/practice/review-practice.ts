/*
 * Grades submitted answers with a model and writes the result into the record. The answers are
 * split into parts, and each part is asked, checked and stored before the next, so a later failure
 * leaves the earlier grades in place. One change updates the questions, the mastery of their
 * nodes, the reviewed page and the run, and then rebuilds pages from the result. If no answer gets
 * a valid grade, the review throws.
 */
import { generatepid } from '../../../common/ids'
import type { PracticeItem, WikiRecord, WikiRun } from '../../record'
import type { AnsweredItem } from '../../store/practice'
import { rebuildPages } from '../../store/rebuild-pages'
import type { ReviewResult } from '../../store/types'
import { type Asker, usableValue } from '../asking'
import { askReview, type ReviewAnswer, splitIntoReviews } from './ask-review'
import { applyGrades, clamp01, type Grade } from './mastery'

interface Review extends Grade {
  answer: string
  feedback: string
}

/** Grades the answers in parts, and stores each part as soon as it is graded. */
export async function reviewPractice(
  asker: Asker,
  answered: AnsweredItem[],
  pageId: string,
): Promise<ReviewResult> {
  const { job } = asker
  // Read once, so the profile that the parts are measured with is also the one that is sent.
  const { learnerProfile } = job.wiki
  const reviews: Review[] = []
  for (const part of splitIntoReviews(learnerProfile, answered)) {
    job.showStep('评审作答', reviews.length, answered.length)
    const graded = readReviews(await askReview(asker, learnerProfile, part), part)
    if (graded.length === 0) continue
    reviews.push(...graded)
    const time = Date.now()
    // processedCount is the total so far, not the size of this part, since each run replaces the
    // lastRun before it.
    const run: WikiRun = {
      runId: generatepid(),
      runType: 'practice',
      status: 'completed',
      startedAt: time,
      finishedAt: time,
      fileIds: [],
      processedCount: reviews.length,
      failedCount: 0,
      message: 'Practice review completed',
    }
    await job.change((wiki) => applyReviews(wiki, graded, pageId, run), time)
  }
  if (reviews.length === 0) throw new Error('练习评审结果为空。')
  return {
    reviewedCount: reviews.length,
    correctCount: reviews.filter(({ isCorrect }) => isCorrect).length,
    unreviewedCount: answered.length - reviews.length,
  }
}

/** Returns the valid grades: those that have a verdict and belong to a submitted question. */
function readReviews(answer: ReviewAnswer, answered: AnsweredItem[]): Review[] {
  // A result without a verdict is dropped, not taken as wrong. If the model repeats a practiceId,
  // its last result counts.
  const results = new Map(
    (usableValue(answer, 'Practice review failed')?.results ?? [])
      .filter(({ isCorrect }) => isCorrect !== undefined)
      .map((result) => [result.practiceId, result]),
  )
  return answered.flatMap((one) => {
    const result = results.get(one.item.practiceId)
    if (!result) return []
    // A missing score becomes 0 here, but applyGrades still counts it as 0.72 if the verdict is
    // correct.
    const { isCorrect = false, score = 0, feedback } = result
    return [{ ...one, isCorrect, score: clamp01(score), feedback }]
  })
}

function applyReviews(wiki: WikiRecord, reviews: Review[], pageId: string, lastRun: WikiRun): WikiRecord {
  const time = lastRun.finishedAt ?? 0
  const byId = new Map(reviews.map((review) => [review.item.practiceId, review]))
  const reviewed: WikiRecord = {
    ...wiki,
    practiceItems: wiki.practiceItems.map((item) => {
      const review = byId.get(item.practiceId)
      return review ? applyReview(item, review, time) : item
    }),
    knowledgeNodes: applyGrades(wiki.knowledgeNodes, reviews, time),
    pages: wiki.pages.map((page) =>
      page.pageId === pageId ? { ...page, status: 'reviewed', updatedAt: time } : page,
    ),
    lastRun,
  }
  // Comes last because it needs the graded items and the moved nodes. If rebuildPages returns
  // nothing, the graded record is used as it is.
  return rebuildPages(reviewed, time)?.wiki ?? reviewed
}

/**
 * Changes the item as stored now, not the submitted copy. After x = 2 is graded, a draft of x = 2
 * is cleared and one of x = 2 or 3 is kept.
 */
const applyReview = (item: PracticeItem, review: Review, time: number): PracticeItem => ({
  ...item,
  // The learner may have continued typing in the meantime.
  draftAnswer: item.draftAnswer?.trim() === review.answer ? undefined : item.draftAnswer,
  submittedAnswer: review.answer,
  lastScore: review.score,
  lastIsCorrect: review.isCorrect,
  lastReviewedAt: time,
  reviewNote: review.feedback || undefined,
  attemptCount: item.attemptCount + 1,
  status: 'completed',
  updatedAt: time,
})
