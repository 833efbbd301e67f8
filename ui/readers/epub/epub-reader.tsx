/*
 * Lays out one book with its toolbar, pages, turn buttons, annotation popups and sidebar. React
 * provides an empty stage element, and once that is mounted, the hook that opens the book receives
 * it and the view fills it. Effects then hand the appearance and the visibility to the view, while
 * choices made in the toolbar, the mode tabs and the sidebar go to the open book.
 */
import { useComputedColorScheme } from '@mantine/core'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { customEvents, useBusEvent } from '../../common/events'
import { useText } from '../../common/texts'
import type { LibraryFileRecord } from '../../common/types'
import { IconButton, LoadingLines } from '../../kit'
import { DocumentFailure } from '../../library'
import { OpenedDocument, useFileRecord, useIsShown } from '../../navigation'
import type { ReaderUIHandle } from '../../reader'
import { ReadingModeTabsComponent } from '../../translation'
import { ReaderBar } from '../reader-bar'
import { AnnotationPopups } from './annotations/annotation-popups'
import { AnnotationSidebar, useAnnotationSidebar } from './annotations/annotation-sidebar'
import { BookToolbar } from './book-toolbar'
import css from './epub-reader.module.css'
import { useBookKeys } from './use-book-keys'
import { useOpenBook } from './use-open-book'
import { useTabStops } from './use-tab-stops'
import type { BookView } from './view/book-view'

export const EpubReader = () => (
  <OpenedDocument containerPrefix="epub-view-">{(file) => <BookScreen openedFile={file} />}</OpenedDocument>
)

const BookScreen = observer(({ openedFile }: { openedFile: LibraryFileRecord }) => {
  const t = useText()
  const record = useFileRecord(openedFile.fileId)
  // Takes a changed name from the current record, and everything else from the file as it was
  // opened. This object is new at each rendering, so `useOpenBook` gets `openedFile` instead.
  const file = { ...openedFile, name: record?.name ?? openedFile.name }
  const isShown = useIsShown(file.fileId)
  // By default Mantine reports the fallback, here light, at the first rendering and the real
  // scheme afterwards. Reading it at once spares a dark book a change of appearance.
  const isDark = useComputedColorScheme('light', { getInitialValueInEffect: false }) === 'dark'
  const [scale, setScale] = useState(1)
  // Keeps the same object until one of the values changes. Otherwise the effect that depends on it
  // would run after each rendering.
  const appearance = useMemo(() => ({ scale, isDark }), [scale, isDark])
  // State rather than a ref, because setting it causes another rendering, in which `useOpenBook`
  // gets the mounted element instead of null.
  const [stage, setStage] = useState<HTMLElement | null>(null)
  const { opened, status } = useOpenBook(openedFile, stage, appearance)
  const sidebar = useAnnotationSidebar(isShown)
  const list = useRef<ReaderUIHandle>(null)
  const root = useTabStops()

  // Also runs when the book has just opened, so that a scale or scheme changed during loading
  // still reaches the view.
  useEffect(() => opened?.view.setAppearance(appearance), [opened, appearance])
  useEffect(() => opened?.view.setShown(isShown), [opened, isShown])
  useBookKeys(isShown ? opened : undefined)
  useBusEvent(customEvents.removeCompleteTag, (tag) => opened?.annotations.removeTag(tag))

  const comment = (id: string) => {
    opened?.annotations.closePopup()
    // The sidebar is mounted only while it is open. Without flushSync it would be rendered after
    // this function, `list.current` would still be null for a closed sidebar, and the next line
    // would do nothing.
    flushSync(() => sidebar.setOpen(true))
    list.current?.sidebarEditAnnotationText(id)
  }
  // Undefined both before the book is open and while no translation is chosen. A defined mode
  // therefore implies that `opened` exists, on which the tabs below rely.
  const mode = opened?.translation.mode
  return (
    <div ref={root} className={css.reader}>
      {opened ? (
        <BookToolbar opened={opened} file={file} sidebar={sidebar} scale={scale} onScale={setScale} />
      ) : (
        <ReaderBar />
      )}
      <div className={css.body}>
        <div className={css.area}>
          {mode && <ReadingModeTabsComponent currentMode={mode} onModeChange={opened.translation.setMode} />}
          {opened && <TurnButton view={opened.view} side="left" />}
          <div ref={setStage} className={css.stage} data-below-modes={mode && ''} />
          {opened && <TurnButton view={opened.view} side="right" />}
          {status === 'loading' && (
            <div className={css.stage}>
              <LoadingLines />
            </div>
          )}
          {opened && isShown && stage?.parentElement && (
            <AnnotationPopups
              annotations={opened.annotations}
              file={file}
              area={stage.parentElement}
              onComment={comment}
            />
          )}
        </div>
        {opened && sidebar.isOpen && (
          <AnnotationSidebar
            file={file}
            sidebar={sidebar}
            list={list}
            annotations={opened.annotations}
            onChoose={(annotationId) => void opened.show({ annotationId })}
          />
        )}
      </div>
      {status === 'failed' && (
        <DocumentFailure
          file={file}
          title={t('sivu2891', '图书加载失败')}
          description={t('sivu5352', '文件已损坏，或带有防复制保护。')}
        />
      )}
    </div>
  )
})

const TurnButton = observer(({ view, side }: { view: BookView; side: 'left' | 'right' }) => {
  const t = useText()
  // The left button leads onward if pages turn leftward: true === true. Otherwise left gives true
  // === false, the previous page, and right gives false === false, the next one.
  const isNext = (side === 'left') === view.turnsLeftward
  const Icon = side === 'left' ? ChevronLeft : ChevronRight
  return (
    <IconButton
      size={32}
      label={isNext ? t('sivu868', '下一页') : t('sivu869', '上一页')}
      onClick={() => void view.turnPage(isNext ? 'next' : 'prev')}
    >
      <Icon size={20} />
    </IconButton>
  )
})
