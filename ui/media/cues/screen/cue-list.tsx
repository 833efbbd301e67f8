import { EmptyState } from '@mantine/core'
import { measureElement, useVirtualizer, type Virtualizer } from '@tanstack/react-virtual'
import { observer } from 'mobx-react-lite'
import { useCallback, useMemo, useRef } from 'react'
import type { TranscriptItem } from '../../../../base/subtitles/types'
import { textOf } from '../../../../base/values'
import { useText } from '../../../common/texts'
import { rangeWithRow, VirtualRows } from '../../../kit'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import { shownTranslation } from '../../translating/shown-translation'
import { useCueEditor } from '../editor/use-cue-editor'
import { CueForm } from './cue-form'
import css from './cue-list.module.css'
import { CueRow } from './cue-row'
import { rowActionsFor } from './row-actions'
import { SearchBar } from './search-bar'

const ESTIMATED_ROW_HEIGHT_PX = 104
const ESTIMATED_BILINGUAL_HEIGHT_PX = 128
const OVERSCAN_ROWS = 6

interface CueListProps {
  session: MediaSubtitleSession
  isVisible: boolean
}

/**
 * The list of all cues, in which they are edited one by one or searched together. Only rows near the view are mounted.
 */
export const CueList = observer(({ session, isVisible }: CueListProps) => {
  const t = useText()
  const { editor, finder } = useCueEditor(session)
  const actions = useMemo(() => rowActionsFor(session, editor), [session, editor])
  const scroller = useRef<HTMLDivElement>(null)
  const { transcript } = session.shownLists
  const translation = shownTranslation(session)
  const { selectedTranslateId, formIndex } = editor
  const { currentIndex, expression } = finder
  const isLocked = !session.isEditable

  const rows = useVirtualizer({
    count: transcript.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => (selectedTranslateId ? ESTIMATED_BILINGUAL_HEIGHT_PX : ESTIMATED_ROW_HEIGHT_PX),
    overscan: OVERSCAN_ROWS,
    measureElement: measureShownRow,
    // The form has a fixed key, so that it keeps its caret and its own undo when cues are added or removed above it, or
    // when it is scrolled out of view.
    getItemKey: useCallback((index) => (index === formIndex ? 'form' : index), [formIndex]),
    rangeExtractor: useCallback((range) => rangeWithRow(range, formIndex), [formIndex]),
  })

  const revealMatch = () => {
    if (finder.currentIndex !== undefined) rows.scrollToIndex(finder.currentIndex, { align: 'center' })
  }
  return (
    <section className={css.list} hidden={!isVisible}>
      {finder.isOpen && <SearchBar finder={finder} isLocked={isLocked} onReveal={revealMatch} />}
      {session.job && session.job.kind !== 'translation' && (
        <p className={css.notice}>{t('sivu3150', '此文件的字幕正在处理中，请等待完成或先取消。')}</p>
      )}
      {!transcript.length && (
        <EmptyState
          className={css.empty}
          title={t('sivu622', '暂无字幕')}
          description={t('sivu613', '先在视频下方的字幕面板中执行转录，再回来编辑字幕列表。')}
        />
      )}
      <div ref={scroller} className={css.scroller} hidden={!transcript.length}>
        <VirtualRows rows={rows} idOf={(index) => `media-subtitle-editor-${index}`}>
          {(index) =>
            index === formIndex ? (
              <CueForm editor={editor} number={index + 1} isLocked={isLocked} />
            ) : (
              <CueRow
                cue={transcript[index] as TranscriptItem}
                index={index}
                translation={textOf(translation?.[index]?.text)}
                takesTranslation={selectedTranslateId !== undefined}
                expression={expression}
                isCurrentMatch={index === currentIndex}
                isLocked={isLocked}
                actions={actions}
              />
            )
          }
        </VirtualRows>
      </div>
    </section>
  )
})

/**
 * Returns the last known height for rows in a hidden tab, which have none, so that the list keeps its scroll position.
 */
const measureShownRow = (
  row: HTMLLIElement,
  entry: ResizeObserverEntry | undefined,
  list: Virtualizer<HTMLDivElement, HTMLLIElement>,
) => measureElement(row, entry, list) || (list.measurementsCache[list.indexFromElement(row)]?.size ?? 0)
