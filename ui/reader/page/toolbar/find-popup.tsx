/*
 * Searches the document from a text field and steps through the matches. Typed text waits for the
 * debounce and then goes into the reader's find state, from which the result and the progress come
 * back. The field keeps its own text, because it can be ahead of the query in that state. Enter
 * and the arrow buttons share one path, which searches changed text first and moves between
 * matches only when there is nothing new.
 */
import { Loader } from '@mantine/core'
import { useDebouncedCallback } from '@mantine/hooks'
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { TextMarkup } from '../../../../base/pdf/types'
import { useText } from '../../../common/texts'
import { DEBOUNCE_FIND_POPUP_INPUT } from '../../constants'
import type { ReaderUIProps } from '../../core/reader'
import type { ViewFindState } from '../../core/view'
import { textMarkups, textMarkupTypes } from '../../reader-kinds'
import { BarButton } from './bar-button'
import css from './find-popup.module.css'

/**
 * Searches while the user types. A single Latin letter is not searched, because it would be found everywhere. A single
 * Han character is a word.
 */
export const FindPopup = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const { query, active, result, progress } = reader.state.primaryViewFindState
  const input = useRef<HTMLInputElement>(null)
  const [text, setText] = useState(query)
  // Holds the last query sent from here, which tells a query set elsewhere from the echo of the
  // user's own.
  const searched = useRef(query)
  useEffect(() => {
    if (query === searched.current) return // The user may have typed more in the meantime.
    searched.current = query
    setText(query)
  }, [query])
  useLayoutEffect(() => {
    input.current?.focus()
    input.current?.select()
  }, [])

  // The state is read at the time of the call, since a debounced call can come later than the
  // render that made it.
  const change = (changes: Partial<ViewFindState>) =>
    reader.onChangeFindState({ ...reader.state.primaryViewFindState, ...changes, isTranslate: false })
  const search = (typed: string) => {
    searched.current = typed
    change({ query: typed, active: true, result: null })
  }
  const searchSoon = useDebouncedCallback((typed: string) => {
    // Text that is already the query keeps its result. "a" waits for more, while "ab", "中" and an
    // empty field pass.
    const isNew = typed !== reader.state.primaryViewFindState.query
    if (isNew && !/^\p{Script=Latin}$/u.test(typed)) search(typed)
  }, DEBOUNCE_FIND_POPUP_INPUT)
  const close = () => {
    // A pending search would otherwise run after closing and make the search active again.
    searchSoon.cancel()
    change({ popupOpen: false, active: false, result: null })
  }

  const find = (backwards: boolean) => {
    searchSoon.cancel()
    // Enter also searches a single Latin letter, as the test for it applies only to typing.
    // Changed text starts a new search in either direction.
    if (text !== query) search(text)
    else if (!active) change({ active: true })
    else if (backwards) reader.onFindPrevious()
    else reader.onFindNext()
  }
  /** Highlights or underlines the current match. */
  const mark = (type: TextMarkup) => {
    // Without a current match the keys do nothing here, and the bar stays open.
    if (!result?.annotation) return
    reader.onAddAnnotation({ ...result.annotation, type, color: reader.tools[type].color ?? '' }, true)
    close()
  }
  const pressKey = (event: KeyboardEvent) => {
    // During composition, Enter confirms a candidate of the input method and must not search.
    if (event.nativeEvent.isComposing) return
    const isMark = event.ctrlKey && event.altKey
    // `code` names the physical key, so the character that Ctrl and Alt produce on a layout does
    // not matter.
    const markup = isMark && textMarkupTypes.find((type) => textMarkups[type].matchKey === event.code)
    if (markup) mark(markup)
    else if (event.key === 'Enter') find(event.shiftKey)
    else if (event.key === 'Escape') close()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  // Before there is a result the arrows stay enabled, because they can also start the search.
  const isAlone = result !== null && result.total <= 1
  return (
    <search className={`find-popup ${css.bar}`}>
      <input
        ref={input}
        data-tabstop="1"
        aria-label={t('sivu803', '在文档中查找')}
        placeholder={t('sivu803', '在文档中查找')}
        autoComplete="off"
        spellCheck={false}
        value={text}
        onChange={({ currentTarget }) => {
          setText(currentTarget.value)
          searchSoon(currentTarget.value)
        }}
        onBlur={() => searchSoon.flush()} // If the pages get the focus before anything was searched, the bar closes.
        onKeyDown={pressKey}
      />
      <span className={css.result} role="status">
        {result
          ? resultText(result, t('sivu804', '未找到'))
          : active && query && <Searching progress={progress} />}
      </span>
      <div className={css.buttons} data-tabstop="1">
        <BarButton label={t('sivu474', '上一个匹配项')} disabled={isAlone} onClick={() => find(true)}>
          <ChevronUp size={16} />
        </BarButton>
        <BarButton label={t('sivu475', '下一个匹配项')} disabled={isAlone} onClick={() => find(false)}>
          <ChevronDown size={16} />
        </BarButton>
        <BarButton label={t('sivu1335', '关闭')} onClick={close}>
          <X size={16} />
        </BarButton>
      </div>
    </search>
  )
})

/** Shows that the search is running. The first search of a long book takes seconds. */
function Searching({ progress }: { progress?: number }) {
  const t = useText()
  if (progress === undefined) return <Loader size={14} />
  // Rounding down keeps 0.999 at 99%, so 100% appears only at the end.
  return t('sivu2624', '正在查找… {{percent}}%', { percent: Math.floor(progress * 100) })
}

/**
 * The index counts from 0: index 2 of 9 matches reads "3 / 9".
 */
const resultText = ({ total, index }: { total: number; index: number }, none: string) =>
  total > 0 ? `${index + 1} / ${total}` : none
