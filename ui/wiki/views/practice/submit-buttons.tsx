/*
 * Two buttons send answers to grading, one for a single question and one for the whole page. Both
 * read the text from `answers` while they render as observers, so typing enables or disables them
 * without new props. Both stay disabled while there is no submit callback.
 */
import { Button } from '@mantine/core'
import { Send } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { PracticeItem } from '../../record'
import type { TypedAnswers, WikiPageViewProps } from '../view-props'

type Submit = Pick<WikiPageViewProps, 'onPracticeSubmit' | 'practiceSubmitPending'> & {
  pageId: string
  answers: TypedAnswers
}

/** Submits the answer to one question. */
export const SubmitAnswer = observer(function SubmitAnswer({
  item,
  pageId,
  answers,
  onPracticeSubmit,
  practiceSubmitPending,
}: Submit & { item: PracticeItem }) {
  // Blank text keeps the button disabled, but the answer is sent as typed, with its outer spaces.
  const answer = answers.textOf(item)
  return (
    <Button
      size="xs"
      leftSection={<Send size={14} />}
      loading={practiceSubmitPending}
      disabled={!onPracticeSubmit || !answer.trim()}
      onClick={() => onPracticeSubmit?.(pageId, [{ practiceId: item.practiceId, answer }])}
    >
      提交评审
    </Button>
  )
})

/** Submits all answers of the page. Enabled once every question has an answer. */
export const SubmitPage = observer(function SubmitPage({
  items,
  pageId,
  answers,
  onPracticeSubmit,
  practiceSubmitPending,
}: Submit & { items: readonly PracticeItem[] }) {
  // Serves as the test in `every` too, since a blank answer trims to an empty, falsy text.
  const answerOf = (item: PracticeItem) => answers.textOf(item).trim()
  // `every` is true for an empty list, so the length check keeps a page without questions from
  // being submitted.
  const areAllAnswered = items.length > 0 && items.every(answerOf)
  const submit = () =>
    onPracticeSubmit?.(
      pageId,
      items.map((item) => ({ practiceId: item.practiceId, answer: answerOf(item) })),
    )
  return (
    <Button
      size="xs"
      leftSection={<Send size={14} />}
      loading={practiceSubmitPending}
      disabled={!onPracticeSubmit || !areAllAnswered}
      onClick={submit}
    >
      提交整页
    </Button>
  )
})
