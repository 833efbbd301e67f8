import { Button } from '@mantine/core'
import { useState } from 'react'
import { useText } from '../../common/texts'
import css from './messages.module.css'

/** Longer texts don't fit into the lines that are shown at first, however wide the chat is. */
const LONG_CHARS = 400
const LONG_LINES = 8

/** The text of a question. A long one, such as the request for a summary, is cut off until the user opens it. */
export function QuestionText({ children: text }: { children: string }) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const isLong = text.length > LONG_CHARS || text.split('\n').length > LONG_LINES
  return (
    <>
      <p>
        <span className={isLong && !isOpen ? css.beginning : undefined}>{text}</span>
      </p>
      {isLong && (
        <Button size="compact-xs" variant="subtle" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? t('sivu85', '收起') : t('sivu2391', '展开')}
        </Button>
      )}
    </>
  )
}
