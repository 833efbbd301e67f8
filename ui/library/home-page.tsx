/*
 * Shows an empty state with an illustration and a translated title instead of any documents.
 */
import { EmptyState } from '@mantine/core'
import { useText } from '../common/texts'
import { EmptyShelf } from '../kit'
import css from './home-page.module.css'

export function HomePage() {
  const t = useText()
  return <EmptyState className={css.empty} icon={<EmptyShelf />} title={t('sivu131', '暂无文档')} />
}
