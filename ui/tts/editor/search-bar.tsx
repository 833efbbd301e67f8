/*
 * Shows the search and replace bar and turns its keys and clicks into calls on the TextSearch. The
 * query, the matches and the current place live there, so the bar holds no copy that could fall
 * behind. Enter and Escape are caught for the whole bar on their way down to the fields and
 * buttons. The focus is driven from outside, through a counter that the search raises when it is
 * opened.
 */
import { Button, TextInput } from '@mantine/core'
import { ChevronDown, ChevronRight, ChevronUp, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { useText } from '../../common/texts'
import { IconButton, SearchField } from '../../kit'
import css from './search-bar.module.css'
import type { TextSearch } from './text-search'

/** The bar for finding and replacing in the text. */
export const SearchBar = observer(function SearchBar({ search }: { search: TextSearch }) {
  const t = useText()
  const bar = useRef<HTMLElement>(null)
  const { matches, isReplaceOpen, focusRequests } = search
  const hasMatches = matches.length > 0

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is one more
  useLayoutEffect(() => {
    // The first input in the bar is the search field, since the replacement field comes after it.
    // The effect also runs on mounting, which covers the first opening. Selecting the old query
    // lets the next key press overwrite it.
    const input = bar.current?.querySelector('input')
    input?.focus()
    input?.select()
  }, [focusRequests])

  const pressKey = (event: KeyboardEvent) => {
    // Enter on one of the buttons must still press that button, so it steps through the matches
    // just from an input. Escape closes the bar from anywhere in it.
    const isInField = event.target instanceof HTMLInputElement
    // While an input method is composing, Enter and Escape belong to its candidate list and must
    // neither step nor close.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') search.close()
    else if (event.key === 'Enter' && isInField) search.step(event.shiftKey ? -1 : 1)
    else return
    // Reached for handled keys alone. Since this runs in the capture phase, stopping the event
    // keeps it from the inner controls as well as from React handlers further out.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <search ref={bar} className={css.bar} onKeyDownCapture={pressKey}>
      <IconButton
        label={isReplaceOpen ? t('sivu476', '收起替换') : t('sivu477', '展开替换')}
        aria-expanded={isReplaceOpen}
        onClick={search.toggleReplace}
      >
        {isReplaceOpen ? <ChevronDown size={16} /> : <ChevronRight size={16} />}
      </IconButton>
      <SearchField
        className={css.field}
        placeholder={t('sivu288', '搜索文本内容...')}
        value={search.query}
        onChange={search.setQuery}
      />
      <span className={css.count} role="status">
        {hasMatches ? `${search.current + 1}/${matches.length}` : '0/0'}
      </span>
      <IconButton label={t('sivu474', '上一个匹配项')} disabled={!hasMatches} onClick={() => search.step(-1)}>
        <ChevronUp size={16} />
      </IconButton>
      <IconButton label={t('sivu475', '下一个匹配项')} disabled={!hasMatches} onClick={() => search.step(1)}>
        <ChevronDown size={16} />
      </IconButton>
      <IconButton label={t('sivu1335', '关闭')} onClick={search.close}>
        <X size={16} />
      </IconButton>
      {isReplaceOpen && (
        <div className={css.replace}>
          <TextInput
            className={css.field}
            aria-label={t('sivu289', '替换为...')}
            placeholder={t('sivu289', '替换为...')}
            value={search.replacement}
            onChange={(event) => search.setReplacement(event.currentTarget.value)}
          />
          <Button disabled={!hasMatches} onClick={search.replaceCurrent}>
            {t('sivu290', '替换')}
          </Button>
          <Button disabled={!hasMatches} onClick={search.replaceAll}>
            {t('sivu291', '全部替换')}
          </Button>
        </div>
      )}
    </search>
  )
})
