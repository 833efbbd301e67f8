/*
 * Finds the record of a PDF, waits for the place that belongs to it and draws the reader there
 * through a portal. DocumentScreen creates one OpenDocument when it mounts and closes it when it
 * unmounts; until the reader and translation exist, it shows loading lines. Screens then passes
 * every later change of file, colour scheme, author name and visibility on to the reader through
 * effects.
 */
import { useComputedColorScheme } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useLocation, useParams } from 'react-router'
import { textOf } from '../../../base/values'
import { customEvents, useBusEvent } from '../../common/events'
import { useStores } from '../../common/inject'
import { panelRoom } from '../../common/panel-room'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { LoadingLines, PageBoundary, ReaderFailure } from '../../kit'
import type { DataStore } from '../../library'
import { useFileRecord, useIsShown } from '../../navigation'
import { LoadedReaders } from '../core/loaded-readers'
import type { Reader } from '../core/reader'
import { createUICallbacks } from '../core/ui-callbacks'
import { ConvertControl } from '../modes/convert-control'
import { ModeSwitch } from '../modes/mode-switch'
import type { PageTranslation } from '../modes/page-translation'
import { TranslateControl } from '../modes/translate-control'
import { OpenDocument, type OpenedFor } from './document/open-document'
import { followLayout, ReaderPanels, skipSlidesOnLayoutChange } from './follow-layout'
import css from './pdf-reader.module.css'
import { ReaderUI } from './reader-ui'

/**
 * Shared by the whole module, so that the readers of all open documents are tracked together.
 */
const loadedReaders = new LoadedReaders()

/**
 * The page of a PDF. It draws into the place that the window keeps for the document, over the frame with the pages: its
 * popups can be pressed there, and the frame is never moved.
 */
export const PDFReader = observer(function PDFReader() {
  const t = useText()
  const { fileId = '' } = useParams()
  const { dataStore, workspaceStore } = useStores()
  // The record is looked up once, on mount. The initializer may also consume the linked file, so
  // it must not run on each render; later changes of the record arrive through `useFileRecord`.
  const [file] = useState(() => {
    const record = dataStore.getFileData(fileId) ?? takeLinkedFile(dataStore)
    // Old records have no workspace id, but the data of a document are saved in its workspace.
    return (
      record && { ...record, workspaceId: record.workspaceId ?? workspaceStore.curWorkspace?.workspaceId }
    )
  })
  // Null on the first render, so nothing is drawn then. The layout effect looks the element up and
  // renders again before the browser paints.
  const [place, setPlace] = useState<HTMLElement | null>(null)
  useLayoutEffect(() => setPlace(document.getElementById(`split-view-${fileId}`)), [fileId])
  if (!file) return <ReaderFailure title={t('sivu13', '文件不存在')} />
  if (!place) return null
  return createPortal(
    <PageBoundary>
      <DocumentScreen file={file} place={place} />
    </PageBoundary>,
    place,
  )
})

/**
 * Hands the linked file over once: the store is cleared on reading, so that a document opened
 * later does not pick up the same file. It is reached only if the store has no data for the id in
 * the route.
 */
function takeLinkedFile(dataStore: DataStore) {
  const { deepLinkFile } = dataStore
  dataStore.setDeepLinkFile(null)
  return deepLinkFile
}

interface DocumentProps {
  file: LibraryFileRecord
  place: HTMLElement
}

const DocumentScreen = observer(function DocumentScreen({ file, place }: DocumentProps) {
  const stores = useStores()
  // The navigation state tells where to open the document. It is null if the navigation brought
  // none.
  const openedFor = useLocation().state as OpenedFor | null
  // The setting itself does not change when the system switches between light and dark.
  const isDark = useComputedColorScheme('light', { getInitialValueInEffect: false }) === 'dark'
  const root = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState<OpenDocument>()
  const { reader, translation } = opened ?? {}
  const isShown = useIsShown(file.fileId)
  const record = useFileRecord(file.fileId)
  const authorName = textOf(stores.settingStore.settings.authorName)
  // The workspace id is taken from `file`, which has the fallback for old records; the id in a
  // fresh record may still be missing.
  const curFile = useMemo(() => ({ ...(record ?? file), workspaceId: file.workspaceId }), [record, file])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a document is opened once; the effects below follow changes
  useEffect(() => {
    // Both elements exist by now: `root` is rendered while loading too, and `place` was found
    // before this component was mounted.
    const document = new OpenDocument(file, stores)
    const elements = {
      root: root.current as HTMLElement,
      container: place.querySelector('.primary') as HTMLElement,
    }
    // Set before `open` has finished, so that bus events and new requests reach the document while
    // it loads.
    setOpened(document)
    document.open(elements, { useDarkModeForContent: isDark }, openedFor ?? {}).catch(reportError)
    return () => document.close()
  }, [])

  // The document may be opened again from elsewhere at another place.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new request counts
  useEffect(() => {
    // On mount `opened` is still undefined, so the first request is handled only by `open` above.
    // Each later navigation state comes through here.
    if (openedFor) opened?.show(openedFor).catch(reportError)
  }, [openedFor])

  useBusEvent(customEvents.removeCompleteTag, (tag) => opened?.removeTag(tag))
  useBusEvent(customEvents.RendererMessage, (message) => opened?.onMessage(message))

  // This element stays the same before and after loading, because OpenDocument has been given it
  // as its root.
  return (
    <div ref={root} className={`reader-container ${css.reader}`}>
      {reader && translation ? (
        <Screens
          reader={reader}
          translation={translation}
          place={place}
          curFile={curFile}
          authorName={authorName}
          isDark={isDark}
          isShown={isShown}
        />
      ) : (
        <LoadingLines />
      )}
    </div>
  )
})

interface ScreensProps {
  reader: Reader
  place: HTMLElement
  translation: PageTranslation
  curFile: LibraryFileRecord
  authorName: string
  isDark: boolean
  isShown: boolean
}

function Screens({ reader, place, translation, curFile, authorName, isDark, isShown }: ScreensProps) {
  const callbacks = useMemo(() => createUICallbacks(reader), [reader])
  useLayoutEffect(() => followLayout(reader, place), [reader, place])
  const panels = useMemo(() => new ReaderPanels(reader, panelRoom), [reader])
  // The effect has a cleanup only while the tab is shown, so what `shareRoom` set up ends when the
  // tab is left. The slides effect below follows the same pattern.
  useLayoutEffect(() => (isShown ? panels.shareRoom() : undefined), [panels, isShown])
  useEffect(() => (isShown ? skipSlidesOnLayoutChange(reader) : undefined), [reader, isShown])
  // Runs again whenever the record or the colour scheme changes, which is how a document that is
  // already open follows them.
  useEffect(() => reader.update({ curFile, useDarkModeForContent: isDark }), [reader, curFile, isDark])
  useEffect(() => reader.setAuthorName(authorName), [reader, authorName])
  useEffect(() => {
    // The reader is told of both showing and hiding, but only showing counts as a use in
    // `loadedReaders`.
    reader.setShown(isShown)
    if (isShown) loadedReaders.markShown(reader)
  }, [reader, isShown])
  useEffect(() => {
    loadedReaders.markShown(reader) // The reader has loaded even if its tab was left before it was ready.
    return () => loadedReaders.remove(reader)
  }, [reader])
  return (
    <ReaderUI
      ref={(ui) => {
        reader.ui = ui
      }}
      type="pdf"
      curFile={curFile}
      state={reader.state}
      tools={reader.tools}
      documentTools={
        <>
          <ConvertControl file={curFile} />
          <TranslateControl file={curFile} translation={translation} />
        </>
      }
      modeSwitch={<ModeSwitch translation={translation} />}
      {...callbacks}
    />
  )
}
