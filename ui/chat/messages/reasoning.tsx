import { ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useText } from '../../common/texts'
import { Answer } from './answer'
import css from './messages.module.css'

/** The reasoning of a model before its answer. It is open while the model is thinking, and closed afterwards. */
export function Reasoning({ text, isLive }: { text: string; isLive: boolean }) {
  const t = useText()
  const [isOpen, setOpen] = useState(isLive)
  useEffect(() => setOpen(isLive), [isLive])
  return (
    <details
      className={css.reasoning}
      open={isOpen}
      onToggle={(event) => setOpen(event.currentTarget.open)}
      data-live={isLive || undefined}
    >
      <summary>
        <ChevronRight size={14} />
        {t('sivu154', '思考过程')}
      </summary>
      {isOpen && <Answer text={text.replace(/\r\n?/g, '\n').trim()} />}
    </details>
  )
}
