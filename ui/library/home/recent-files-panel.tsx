/*
 * Shows the files as cards in two tabs under one search field. The files are first split and
 * sorted by tab, then filtered by the search. The cards come from the filtered lists, the counts
 * from the unfiltered ones, and an empty tab compares both to tell a failed search from a lack of
 * files.
 */
import { Button, Tabs } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useDeferredValue, useMemo, useRef, useState } from 'react'
import { useStores } from '../../common/inject'
import { type TextPair, useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { SearchField, useFindKey } from '../../kit'
import { CardGrid } from './card-grid'
import { documentCards } from './recent-document-card'
import { type RecentTab, recentByTab, searchFiles } from './recent-files'
import { RecentFilesEmptyState } from './recent-files-empty-state'
import css from './recent-files-panel.module.css'
import { mediaCards } from './recent-media-card'

interface RecentFilesPanelProps {
  files: LibraryFileRecord[]
  onShowAll?(): void
}

const tabs: { name: RecentTab; text: TextPair }[] = [
  { name: 'documents', text: ['sivu137', '文档'] },
  { name: 'media', text: ['sivu138', '媒体'] },
]
/**
 * The keys must be the names of the tabs, by which the panel looks up the form of its cards.
 */
const cards = { documents: documentCards, media: mediaCards }

export const RecentFilesPanel = observer(function RecentFilesPanel({
  files,
  onShowAll,
}: RecentFilesPanelProps) {
  const t = useText()
  const { tags } = useStores().tagStore
  const [active, setActive] = useState<RecentTab>('documents')
  const [search, setSearch] = useState('')
  const tools = useRef<HTMLDivElement>(null)
  // Selecting the old text lets the next letter replace it.
  useFindKey(tools, () => {
    const field = tools.current?.querySelector('input')
    field?.focus()
    field?.select()
  })
  // The field shows each letter at once; the cards follow as soon as they can.
  const text = useDeferredValue(search)
  // Kept apart from the search, so that typing repeats only the filter and not the sorting.
  const recent = useMemo(() => recentByTab(files), [files])
  // Both tabs are searched, not only the open one, because each label shows its count only while
  // something in that tab matches.
  const found = useMemo(
    () => ({
      documents: searchFiles(recent.documents, text, tags),
      media: searchFiles(recent.media, text, tags),
    }),
    [recent, text, tags],
  )
  // With 3 documents of which 1 matches, the label says 3 above a single card. Without a match the
  // number goes away. Only the open tab has its cards in the page.
  return (
    <Tabs
      className={css.panel}
      value={active}
      onChange={(name) => setActive(name as RecentTab)}
      keepMounted={false}
    >
      <Tabs.List className={css.tabs}>
        {tabs.map(({ name, text }) => (
          <Tabs.Tab key={name} value={name} className={css.tab}>
            {t(...text)}
            {found[name].length > 0 && <sup>{recent[name].length}</sup>}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      <div ref={tools} className={css.tools}>
        <SearchField placeholder={t('sivu135', '搜索文件...')} value={search} onChange={setSearch} />
        {onShowAll && (
          <Button variant="subtle" onClick={onShowAll}>
            {t('sivu136', '查看全部')}
          </Button>
        )}
      </div>
      {tabs.map(({ name }) => (
        <Tabs.Panel key={name} value={name} className={css.content}>
          {found[name].length ? (
            <CardGrid files={found[name]} {...cards[name]} />
          ) : (
            <RecentFilesEmptyState tab={name} isSearch={recent[name].length > 0} />
          )}
        </Tabs.Panel>
      ))}
    </Tabs>
  )
})
