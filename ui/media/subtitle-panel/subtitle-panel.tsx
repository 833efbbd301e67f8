/*
 * Shows the subtitles of one recording in tabs, once its session is loaded. The outer component
 * obtains the session and picks between loading lines, a failure with a retry, and the loaded
 * panel. The loaded panel owns the chosen tab and whether the export dialog is open, and it hands
 * the session to the tools and views of each tab. The tab is also kept outside the component,
 * keyed by session, so it outlives an unmount, and the weak keys let a dropped session be
 * collected.
 */
import { Button, SegmentedControl } from '@mantine/core'
import { Download } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { isVideoMediaFile } from '../../../base/subtitles/media-files'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import { type TextPair, useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { LoadFailure, LoadingLines } from '../../kit'
import { ArticleTools } from '../article/article-tools'
import { ArticleView } from '../article/article-view'
import { CueList } from '../cues/screen/cue-list'
import { CueTools } from '../cues/screen/cue-tools'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { useMediaSession } from '../session/use-media-session'
import { ExportDialog } from './export/export-dialog'
import { ExportProgressBar } from './export/export-progress-bar'
import { StyleTab } from './style/style-tab'
import { useStyleChanges } from './style/use-style-changes'
import css from './subtitle-panel.module.css'

type PanelTab = 'style' | 'list' | 'article'

/**
 * The record type makes the compiler demand a text for each tab that is added to PanelTab.
 */
const tabTexts: Record<PanelTab, TextPair> = {
  style: ['sivu43', '配置'],
  list: ['sivu405', '列表'],
  article: ['sivu376', '段落'],
}

/** The last tab of each recording, since the panel is mounted again after a visit to another document. */
const chosenTabs = new WeakMap<MediaSubtitleSession, PanelTab>()

/** The panel for a recording's subtitles: their style, their cues, their text as one article, and the exports. */
export const MediaSubtitlePanel = observer(({ file }: { file: LibraryFileRecord }) => {
  const { mediaSubtitleStore } = useStores()
  const session = useMediaSession(file)
  // A missing session and a status other than 'ready' or 'failed' both end in the loading lines,
  // so the failure branch below can rely on a session that exists.
  if (session?.status === 'ready') return <LoadedPanel session={session} />
  if (session?.status !== 'failed') return <LoadingLines />
  const retry = () => mediaSubtitleStore.reloadFile(file.fileId)
  return <LoadFailure error={session.failure} onRetry={retry} />
})

/**
 * A component of its own, so that its hooks run only with a loaded session. The early returns of
 * the outer component would otherwise make the hook order vary between renders.
 */
const LoadedPanel = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const isVideo = isVideoMediaFile(session.file)
  // A recording without a picture gets no style tab, so its first tab is 'list' rather than
  // 'style'.
  const tabs: PanelTab[] = isVideo ? ['style', 'list', 'article'] : ['list', 'article']
  const [tab, setTab] = useState(() => chosenTabs.get(session) ?? (isVideo ? 'style' : 'list'))
  // Both writes are needed: the state renders the new tab now, and the map supplies the initial
  // tab at the next mount.
  const chooseTab = (chosen: PanelTab) => {
    chosenTabs.set(session, chosen)
    setTab(chosen)
  }
  const [isExporting, setExporting] = useState(false)
  const { restoreDefaults } = useStyleChanges(session)
  const hasCues = session.storedCues.length > 0
  // An event without a file id counts as meant for this recording. One with another id is ignored,
  // and so is one without openExport, as far as this panel is concerned.
  useBusEvent(customEvents.openMediaSubtitlePanel, ({ fileId = session.fileId, openExport }) => {
    if (openExport && fileId === session.fileId) setExporting(true)
  })
  // Built once because it has two places: the style tab of a video, and the list tab of a
  // recording that has no style tab. It is disabled without stored cues, as there would be nothing
  // to export.
  const exportButton = (
    <Button
      size="compact-sm"
      h={28}
      leftSection={<Download size={16} />}
      disabled={!hasCues}
      onClick={() => setExporting(true)}
    >
      {t('sivu222', '导出')}
    </Button>
  )
  // The cue list is rendered on each tab and merely told whether it is visible, so the state it
  // holds survives a change of tab. The style and article views are mounted anew when chosen.
  return (
    <div className={css.panel}>
      <header className={css.tools}>
        <SegmentedControl
          className={css.tabs}
          aria-label={t('sivu609', '字幕')}
          value={tab}
          onChange={(chosen) => chooseTab(chosen as PanelTab)}
          data={tabs.map((value) => ({ value, label: t(...tabTexts[value]) }))}
        />
        {tab === 'style' && (
          <>
            <Button variant="subtle" size="compact-sm" disabled={!hasCues} onClick={restoreDefaults}>
              {t('sivu634', '恢复默认')}
            </Button>
            {exportButton}
          </>
        )}
        {tab === 'list' && <CueTools session={session} />}
        {tab === 'list' && !isVideo && exportButton}
        {tab === 'article' && <ArticleTools session={session} />}
      </header>
      {session.runningExport && <ExportProgressBar running={session.runningExport} />}
      {tab === 'style' && <StyleTab session={session} />}
      <CueList session={session} isVisible={tab === 'list'} />
      {tab === 'article' && <ArticleView session={session} />}
      {isExporting && <ExportDialog session={session} onClose={() => setExporting(false)} />}
    </div>
  )
})
