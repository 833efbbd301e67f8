/*
 * Fills a tab that has no cards, either with a notice about the search or with a hint on what to
 * drop.
 */
import { EmptyState } from '@mantine/core'
import { type TextPair, useText } from '../../common/texts'
import { EmptyShelf } from '../../kit'
import type { RecentTab } from './recent-files'
import css from './recent-files-empty-state.module.css'

/**
 * Keyed by `RecentTab`, so a new tab doesn't compile until it has its texts.
 */
const texts: Record<RecentTab, { title: TextPair; hint: TextPair }> = {
  documents: { title: ['sivu131', '暂无文档'], hint: ['sivu132', '拖拽PDF、EPUB或Word文档到这里'] },
  media: { title: ['sivu133', '暂无媒体文件'], hint: ['sivu134', '拖拽视频或音频文件到这里'] },
}

interface RecentFilesEmptyStateProps {
  tab: RecentTab
  /** Whether there are files, and the search has hidden them all. */
  isSearch: boolean
}

export function RecentFilesEmptyState({ tab, isSearch }: RecentFilesEmptyStateProps) {
  const t = useText()
  // No hint about dropping here: the tab has files, and only the search hides them.
  if (isSearch) return <EmptyState className={css.empty} title={t('sivu486', '没有找到匹配的文件')} />
  const { title, hint } = texts[tab]
  return (
    <EmptyState className={css.empty} icon={<EmptyShelf />} title={t(...title)} description={t(...hint)} />
  )
}
