import { Skeleton } from '@mantine/core'
import { type ReactNode, useEffect, useState } from 'react'
import { useText } from '../../common/texts'
import css from './loading.module.css'

/** Most content loads faster than this, and a placeholder would only flash. */
const DELAY_MS = 200

/** Draws its content only after a short delay, so that fast loading shows no placeholder. */
export function Delayed({ children }: { children: ReactNode }) {
  const [isDue, setDue] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
  return isDue ? children : null
}

const widths = ['100%', '96%', '99%', '92%', '98%', '60%']

/** Placeholder for text that is being loaded. */
export function LoadingLines({ lines = widths.length }: { lines?: number }) {
  const t = useText()
  return (
    <Delayed>
      <div className={css.lines} role="status" aria-label={t('sivu139', '加载中')}>
        {Array.from({ length: lines }, (_, line) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines have no other identity
          <Skeleton key={line} height={8} width={widths[line % widths.length]} />
        ))}
      </div>
    </Delayed>
  )
}
