import { Textarea } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import type { PracticeItem } from '../../record'
import type { TypedAnswers } from '../view-props'

interface AnswerFieldProps {
  item: PracticeItem
  label: string
  answers: TypedAnswers
}

/**
 * An uncontrolled field: while it has the focus, stored changes must not move the cursor or end an input method's
 * composition.
 */
export const AnswerField = observer(function AnswerField({ item, label, answers }: AnswerFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const text = answers.textOf(item)

  const showStored = () => {
    if (field.current && field.current.value !== text) field.current.value = text
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another text is a reason
  useEffect(() => {
    if (document.activeElement !== field.current) showStored()
  }, [text])

  return (
    <Textarea
      ref={field}
      aria-label={label}
      rows={5}
      placeholder="输入学生本题作答，提交后会评审并回写掌握度。"
      defaultValue={text}
      onChange={(event) => answers.type(item.practiceId, event.currentTarget.value)}
      onBlur={showStored}
    />
  )
})
