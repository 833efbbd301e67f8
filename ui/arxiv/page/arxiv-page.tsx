/*
 * Shows the papers of an arXiv query, or the favourites, as a table or as cards, and downloads
 * chosen ones into a library folder. `useArxiv` creates a feed and a shelf on one shared API
 * object, and the page derives its list from them and from the view settings. The table owns the
 * selection and reports it into `ticked`. A download first sets `picker`; choosing a folder there
 * starts it, clears the selection and closes the picker. Leaving the page cancels the feed's
 * request.
 */
import dayjs from 'dayjs'
import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { cn } from '../../common/class-names'
import { host, hostChannel } from '../../common/host'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { DataTable, type DataTableHandle } from '../../library'
import { ArxivApi } from '../api'
import { ArxivFeed } from '../feed'
import { type ArxivPaper, joinLines } from '../paper'
import { samplePapers } from '../sample-papers'
import { PaperShelf } from '../shelf'
import css from './arxiv-page.module.css'
import { FolderPicker, type PickerPlace, pickerPlace } from './folder-picker'
import { NoPapers } from './no-papers'
import { openAbstract, type PaperTools } from './paper-actions'
import { PaperCards } from './paper-cards'
import { paperColumns } from './paper-columns'
import { QueryBar } from './query-bar'
import { SelectionActions } from './selection-actions'
import { initialView, ViewBar } from './view-bar'

/** Recent papers of a category or a search, to be starred and downloaded into the library. */
export const ArxivPage = observer(function ArxivPage() {
  const t = useText()
  const { feed, shelf } = useArxiv()
  const [view, setView] = useState(initialView)
  const [ticked, setTicked] = useState<ArxivPaper[]>([])
  const [picker, setPicker] = useState<{ place: PickerPlace; paper?: ArxivPaper }>()
  const table = useRef<DataTableHandle>(null)
  const body = useRef<HTMLDivElement>(null)

  const { favourites } = shelf
  const { mode, filter, isFavouritesOnly } = view
  // The title filter applies to the feed's papers only; favourites are shown in full. The feed
  // replaces its array instead of changing it, so a new page of results is noticed here.
  const papers = useMemo(
    () => (isFavouritesOnly ? favourites : filterByTitle(feed.papers.map(shelf.withFavourite), filter)),
    [isFavouritesOnly, favourites, feed.papers, shelf, filter],
  )
  // Without rows no table is mounted that could report a changed selection.
  const selected = papers.length ? ticked : []
  // Mounts the table with sample rows while the first papers are on their way, so that it already
  // stands when they arrive. `useIdleTime` must remain the first operand: behind another
  // condition, the hook would be skipped in some renders.
  const isPreparing = useIdleTime() && feed.isLoading && !isFavouritesOnly && papers.length === 0
  const loadMore = !isFavouritesOnly && feed.mayLoadMore ? feed.loadMore : undefined

  // The object must stay the same between renders, since the columns are rebuilt whenever it
  // changes.
  const tools = useMemo<PaperTools>(
    () => ({ shelf, pickFolder: (paper, anchor) => setPicker({ paper, place: pickerPlace(anchor) }) }),
    [shelf],
  )
  const columns = useMemo(() => paperColumns(t, tools), [t, tools])

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list is shown from its start
  useLayoutEffect(() => {
    // Runs before the browser paints. Loading a further page stores the same query object again,
    // so the reader keeps their place then; a new search brings a new object and starts at the
    // top.
    for (const list of body.current?.children ?? []) list.scrollTop = 0
  }, [feed.loadedQuery, isFavouritesOnly])

  // Emptying `ticked` alone would leave the rows marked, because the selection belongs to the
  // table.
  const clearSelection = () => table.current?.cancelSelected()
  function download(folder: { folderId: string }) {
    // A selection takes precedence over the paper from which the picker was opened: with three
    // papers ticked, opening it from a fourth downloads the three. Only without a selection is the
    // single paper taken.
    void shelf.downloadArxivPapers(selected.length || !picker?.paper ? selected : [picker.paper], folder)
    clearSelection()
    setPicker(undefined)
  }
  function unstar(chosen: ArxivPaper[]) {
    void shelf.removeFavourites(chosen)
    clearSelection()
  }

  return (
    <div className={css.page}>
      <QueryBar feed={feed} />
      <ViewBar view={view} onChange={(changes) => setView({ ...view, ...changes })}>
        {selected.length > 0 && (
          <SelectionActions
            count={selected.length}
            onClear={clearSelection}
            onDownload={(anchor) => setPicker({ place: pickerPlace(anchor) })}
            onDelete={() => unstar(selected)}
          />
        )}
      </ViewBar>
      {feed.pausedUntil && (
        <p className={css.pause} role="status">
          {t('sivu5421', 'arXiv 要求暂停请求，将在 {{time}} 自动继续。', {
            time: dayjs(feed.pausedUntil).format('HH:mm:ss'),
          })}
        </p>
      )}
      <div ref={body} className={css.body} data-mode={mode} data-has-more={Boolean(loadMore) || undefined}>
        {papers.length === 0 && <NoPapers feed={isFavouritesOnly ? undefined : feed} mode={mode} />}
        {/* The table stays mounted while the cards are shown, since it holds the selection. */}
        {(papers.length > 0 || isPreparing) && (
          <DataTable
            ref={table}
            tableId={`arxiv-table-${shelf.workspaceId}`}
            label="Arxiv"
            className={cn(css.table, isPreparing && css.preparing)}
            columns={columns}
            data={isPreparing ? samplePapers : papers}
            onSelect={setTicked}
            onScrollEnd={mode === 'list' ? loadMore : undefined}
            onOpen={openAbstract}
            onDelete={unstar}
          />
        )}
        {papers.length > 0 && mode === 'card' && (
          <PaperCards papers={papers} tools={tools} onScrollEnd={loadMore} />
        )}
      </div>
      {picker && (
        <FolderPicker place={picker.place} onSelect={download} onClose={() => setPicker(undefined)} />
      )}
    </div>
  )
})

/** Becomes true once the window has nothing else to do. */
function useIdleTime(): boolean {
  const [hasCome, setCome] = useState(false)
  useEffect(() => {
    const idle = requestIdleCallback(() => setCome(true))
    return () => cancelIdleCallback(idle)
  }, [])
  return hasCome
}

/** The feed and the shelf live as long as the page, so arXiv gets no request before the page is opened. */
function useArxiv() {
  const stores = useStores()
  // The state initialiser keeps one API object for the life of the page. Its queue is what holds
  // requests to one at a time, so a second object would allow two at once.
  const [arxiv] = useState(() => {
    const api = new ArxivApi(hostChannel)
    return { feed: new ArxivFeed(api), shelf: new PaperShelf(host, stores, api) }
  })
  useEffect(() => arxiv.shelf.follow(), [arxiv])
  useLayoutEffect(() => {
    // The search marks the feed as loading before its first await, and as a layout effect it does
    // so before the first paint.
    void arxiv.feed.search()
    // The feed binds its methods, so `cancel` can be handed over bare. It also resets the loading
    // flag, without which a repeated run of this effect would skip its search.
    return arxiv.feed.cancel
  }, [arxiv])
  return arxiv
}

/**
 * Titles can contain line breaks, so they are joined first; otherwise a phrase across a break
 * wouldn't match. An empty filter keeps every paper.
 */
const filterByTitle = (papers: ArxivPaper[], filter: string) =>
  papers.filter(({ title }) => joinLines(title).toLowerCase().includes(filter.toLowerCase()))
