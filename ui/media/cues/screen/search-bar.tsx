/*
 * Edits the finder's query and replacement and shows which match is current. Changes of the query
 * go through search, and steps between matches through move; both update the finder first and then
 * have the list scroll. The bar keeps no state of its own, so it shows whatever the finder holds
 * when it is mounted.
 */
import { Button, TextInput } from '@mantine/core'
import { CaseSensitive, ChevronDown, ChevronUp, WholeWord } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { useText } from '../../../common/texts'
import { IconButton } from '../../../kit'
import type { CueFinder } from '../editor/cue-finder'
import css from './search-bar.module.css'

interface SearchBarProps {
  finder: CueFinder
  /** Whether replacing is disabled. */
  isLocked: boolean
  /** Scrolls to the current match. */
  onReveal(): void
}

export const SearchBar = observer(({ finder, isLocked, onReveal }: SearchBarProps) => {
  const t = useText()
  const { query, matches, place, replacement } = finder
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // The finder decides whether the field takes the focus, so mounting the bar alone doesn't pull
    // it away from elsewhere.
    if (finder.takeFocus()) field.current?.focus()
  }, [finder])
  // Takes only the parts that change, such as the text, and leaves it to the finder to keep the
  // rest of the query.
  const search = (changes: Partial<typeof query>) => {
    finder.search(changes)
    // This has to follow the search, because the list reads the finder's current index at the
    // moment of the call. Without a current match it doesn't scroll.
    onReveal()
  }
  const move = (steps: number) => {
    finder.move(steps)
    onReveal()
  }
  const moveByKey = ({ key, shiftKey, nativeEvent }: KeyboardEvent) => {
    // During composition, Enter and Escape belong to the input method and must neither move nor
    // close the search.
    if (nativeEvent.isComposing) return
    if (key === 'Enter') move(shiftKey ? -1 : 1)
    if (key === 'Escape') finder.toggle()
  }
  // The place counts from 0, so place 2 of 5 matches reads 3/5. A query of nothing but spaces
  // shows no count and disables replacing, while one without matches shows 0.
  return (
    <search className={css.bar}>
      <TextInput
        ref={field}
        aria-label={t('sivu288', '搜索文本内容...')}
        placeholder={t('sivu288', '搜索文本内容...')}
        value={query.text}
        onChange={({ currentTarget }) => search({ text: currentTarget.value })}
        onKeyDown={moveByKey}
        rightSectionWidth={64}
        rightSectionPointerEvents="none"
        rightSection={
          query.text.trim() && (
            <output className={css.count}>{matches.length ? `${place + 1}/${matches.length}` : '0'}</output>
          )
        }
      />
      <div className={css.tools}>
        <IconButton
          label={t('sivu670', '区分大小写')}
          aria-pressed={query.isCaseSensitive}
          onClick={() => search({ isCaseSensitive: !query.isCaseSensitive })}
        >
          <CaseSensitive size={16} />
        </IconButton>
        <IconButton
          label={t('sivu671', '全词匹配')}
          aria-pressed={query.isWholeWord}
          onClick={() => search({ isWholeWord: !query.isWholeWord })}
        >
          <WholeWord size={16} />
        </IconButton>
        <IconButton label={t('sivu474', '上一个匹配项')} disabled={!matches.length} onClick={() => move(-1)}>
          <ChevronUp size={16} />
        </IconButton>
        <IconButton label={t('sivu475', '下一个匹配项')} disabled={!matches.length} onClick={() => move(1)}>
          <ChevronDown size={16} />
        </IconButton>
      </div>
      <TextInput
        aria-label={t('sivu289', '替换为...')}
        placeholder={t('sivu289', '替换为...')}
        value={replacement}
        onChange={({ currentTarget }) => finder.setReplacement(currentTarget.value)}
      />
      <Button disabled={isLocked || !query.text.trim()} onClick={finder.replaceAll}>
        {t('sivu291', '全部替换')}
      </Button>
    </search>
  )
})
