/*
 * Draws the paragraphs of a dubbing as cards in a scrolling list, with a toolbar above and a hint
 * below. The observer reads the paragraphs, selection, current id and inserted id from the dubbing
 * in one render, and each card gets its state worked out from these. Rows are keyed by paragraph
 * id, so a measured height follows its paragraph when others are inserted before it. A newly
 * inserted paragraph is first scrolled into range by an effect and its card is told to take the
 * focus. With no paragraphs, an empty state stands in for everything else.
 */
import { EmptyState } from '@mantine/core'
import { useVirtualizer } from '@tanstack/react-virtual'
import { observer } from 'mobx-react-lite'
import { useCallback, useEffect, useRef } from 'react'
import { useText } from '../../common/texts'
import { EmptyShelf, rangeWithRow, VirtualRows } from '../../kit'
import type { SpeakerKey } from '../speakers'
import type { Dubbing } from './dubbing'
import { ParagraphCard } from './paragraph-card'
import css from './paragraph-list.module.css'
import { ParagraphToolbar } from './paragraph-toolbar'
import type { TTSParagraph } from './paragraphs'

interface ParagraphListProps {
  dubbing: Dubbing
  speakerKeys: readonly SpeakerKey[]
}

/** The estimated height of a card that has not been measured. */
const CARD_HEIGHT_PX = 96

/** The paragraphs of a dubbing. Only those near the view are mounted. */
export const ParagraphList = observer(function ParagraphList({ dubbing, speakerKeys }: ParagraphListProps) {
  const t = useText()
  const list = useRef<HTMLDivElement>(null)
  const { paragraphs, selected, currentId, insertedId } = dubbing
  // A new function would make the virtualizer compute all positions anew at each key press.
  const getItemKey = useCallback((index: number) => dubbing.paragraphs[index]?.id ?? index, [dubbing])
  const cards = useVirtualizer({
    count: paragraphs.length,
    getScrollElement: () => list.current,
    getItemKey,
    estimateSize: () => CARD_HEIGHT_PX,
    overscan: 4,
    // The focus is looked up in the page whenever the range is computed. The focused row goes in
    // along with the visible range, because removing a focused element from the page loses its
    // focus in the middle of typing.
    rangeExtractor: (range) => rangeWithRow(range, focusedIndexIn(list.current)),
  })

  useEffect(() => {
    // -1 stands both for no insertion and for an inserted paragraph that is gone again. The effect
    // depends on the id and not on the paragraphs, so later edits don't scroll the list back to
    // that card.
    const place = insertedId ? dubbing.paragraphs.findIndex(({ id }) => id === insertedId) : -1
    if (place >= 0) cards.scrollToIndex(place)
  }, [insertedId, dubbing, cards])

  if (!paragraphs.length) {
    return (
      <EmptyState
        className={css.empty}
        icon={<EmptyShelf width={360} />}
        title={t('sivu1288', '暂无段落')}
        description={t('sivu1672', '请先输入文本，或从侧边栏拖入文件，系统会自动按换行分割段落。')}
      />
    )
  }
  return (
    <>
      <ParagraphToolbar dubbing={dubbing} speakerKeys={speakerKeys} />
      <div ref={list} className={css.list}>
        <VirtualRows rows={cards}>
          {(index) => {
            const paragraph = paragraphs[index] as TTSParagraph
            return (
              <ParagraphCard
                dubbing={dubbing}
                paragraph={paragraph}
                position={index}
                speakerKeys={speakerKeys}
                speakerKey={dubbing.speakerOf(paragraph, index)}
                isSelected={selected.has(paragraph.id)}
                isCurrent={paragraph.id === currentId}
                takesFocus={paragraph.id === insertedId}
              />
            )
          }}
        </VirtualRows>
      </div>
      <footer className={css.foot}>{t('sivu1565', '未手动指定时，会按角色 1 → 角色 2 自动分配声音')}</footer>
    </>
  )
})

/** Returns the index of the row that has the focus, or -1. */
const focusedIndexIn = (list: HTMLElement | null): number =>
  Number(list?.querySelector('[data-index]:focus-within')?.getAttribute('data-index') ?? -1)
