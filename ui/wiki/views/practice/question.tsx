/*
 * Shows one question as a card, from its prompt through the learner's answer to the result of
 * grading and the folded solution. The answer field and the submit button are siblings that share
 * the text through `answers`, not through state in the card. `lastReviewedAt` decides what a
 * graded question adds: the review block appears, and the two folds start open.
 */
import { Badge } from '@mantine/core'
import { memo } from 'react'
import { getDifficultyLabel, getPracticeStatusLabel, getPracticeTypeLabel } from '../../pages/labels'
import { formatPercentage } from '../../pages/page-values'
import type { PracticeItem } from '../../record'
import { PageText } from '../blocks/page-text'
import { Card, Words } from '../rows'
import type { WikiPageViewProps } from '../view-props'
import { AnswerField } from './answer-field'
import { FoldedText } from './folded-text'
import css from './practice.module.css'
import { SubmitAnswer } from './submit-buttons'

interface QuestionProps
  extends Pick<WikiPageViewProps, 'answers' | 'onPracticeSubmit' | 'practiceSubmitPending'> {
  item: PracticeItem
  number: number
  /** The topic of the question, or an empty text. */
  topic: string
  pageId: string
}

/**
 * `memo` skips a render only while the props keep their identity, so `item` and `answers` must not
 * be rebuilt without need. `submit` collects the remaining props, which go to the button as they
 * are.
 */
export const Question = memo(function Question({ item, number, topic, ...submit }: QuestionProps) {
  // `lastScore` is compared with undefined below, so a score of 0 still shows as a percentage.
  const { practiceType, difficulty, status, lastScore, prompt, answer, explanation, rubric } = item
  const label = `训练 ${number}`
  return (
    <Card
      number={number}
      title={topic || label}
      note={
        <Words
          words={[
            getPracticeTypeLabel(practiceType),
            getDifficultyLabel(difficulty),
            getPracticeStatusLabel(status),
            lastScore !== undefined && `掌握度 ${formatPercentage(lastScore)}`,
          ]}
        />
      }
    >
      <section aria-label="题目">
        <PageText text={prompt} />
      </section>
      <div className={css.answerHead}>
        学生作答
        <SubmitAnswer item={item} {...submit} />
      </div>
      <AnswerField item={item} label={`学生作答：${label}`} answers={submit.answers} />
      <Review item={item} />
      <div className={css.folds}>
        <FoldedText label="参考答案" text={answer} isOpenAtFirst={isReviewed(item)} />
        <FoldedText
          label="解析与评分点"
          text={[explanation, rubric].filter(Boolean).join('\n\n')}
          isOpenAtFirst={isReviewed(item)}
        />
      </div>
    </Card>
  )
})

/**
 * Also opens a fold that is already on screen when grading ends, unless the learner has toggled it
 * before.
 */
const isReviewed = ({ lastReviewedAt }: PracticeItem) => lastReviewedAt !== undefined

/**
 * Renders nothing before the first grading. A missing `lastIsCorrect` takes the orange badge, like
 * false.
 */
const Review = ({ item: { lastReviewedAt, lastIsCorrect, reviewNote } }: { item: PracticeItem }) =>
  lastReviewedAt !== undefined && (
    <div className={css.review}>
      <Badge variant="light" color={lastIsCorrect ? 'green' : 'orange'}>
        {lastIsCorrect ? '本轮已掌握' : '本轮未掌握'}
      </Badge>
      <small>最近评审：{new Date(lastReviewedAt).toLocaleString()}</small>
      {reviewNote && <PageText text={reviewNote} />}
    </div>
  )
