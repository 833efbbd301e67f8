import { Skeleton } from '@mantine/core'
import { type ReactNode, useEffect, useState } from 'react'
import { useText } from '../../common/texts'
import css from './loading.module.css'

/** Most things are there before; until then an empty place is calmer than a flash. */
const PATIENCE_MS = 200

/** Draws its content only if it is still wanted after a moment. */
export function AfterAMoment({ children }: { children: ReactNode }) {
  const [isDue, setDue] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [])
  return isDue ? children : null
}

const widths = ['100%', '96%', '99%', '92%', '98%', '60%']

/** Stands where text will be. */
export function LoadingLines({ lines = widths.length }: { lines?: number }) {
  const t = useText()
  return (
    <AfterAMoment>
      <div className={css.lines} role="status" aria-label={t('sivu139', '加载中')}>
        {Array.from({ length: lines }, (_, line) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines have no other identity
          <Skeleton key={line} height={8} width={widths[line % widths.length]} />
        ))}
      </div>
    </AfterAMoment>
  )
}
