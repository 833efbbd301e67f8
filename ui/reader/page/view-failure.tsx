import { useText } from '../../common/texts'
import type { ReaderState } from '../core/reader'
import css from './view-failure.module.css'

/** Says why there are no pages, in their place. */
export function ViewFailure({ reason }: { reason: NonNullable<ReaderState['failure']> }) {
  const t = useText()
  return (
    <div className={css.place} role="alert">
      {reason === 'missing' ? t('sivu13', '文件不存在') : t('sivu2327', '文件已损坏或不是 PDF')}
    </div>
  )
}
