import { ListFilter, Search } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useText } from '../../common/texts'
import { IconButton, SearchField, useFindKey } from '../../kit'
import css from './list-head.module.css'

interface ListControls {
  search: string
  isSearchOpen: boolean
  isFilterRowOpen: boolean
}

interface ListHeadProps {
  controls: ListControls
  onChange(change: Partial<ListControls>): void
  /** Whether a filter is set. The filter button shows it while the row of filters is closed. */
  isFiltered: boolean
  /** The buttons of the filter row. */
  filters: ReactNode
  /** Shown at the right end. */
  children?: ReactNode
}

/** Removes the search icon from the field, which is narrow and has the same icon on the button beside it. */
const withoutIcon = { rightSection: null, rightSectionWidth: 0 }

/** The search and the filters above a list. Both are hidden until the user opens them, and apply also while hidden. */
export function ListHead({ controls, onChange, isFiltered, filters, children }: ListHeadProps) {
  const { search, isSearchOpen, isFilterRowOpen } = controls
  const t = useText()
  const box = useRef<HTMLElement>(null)
  const button = useRef<HTMLButtonElement>(null)

  const showSearch = (isSearchOpen: boolean) => {
    flushSync(() => onChange({ isSearchOpen }))
    box.current?.querySelector('input')?.focus()
  }
  useFindKey(button, () => showSearch(true))
  const leave = ({ key, target, nativeEvent }: KeyboardEvent) => {
    if (nativeEvent.isComposing) return
    if (key === 'Enter') (target as HTMLElement).blur()
    if (key !== 'Escape') return
    onChange({ isSearchOpen: false })
    button.current?.focus()
  }
  return (
    <div className={css.head}>
      <div className={css.bar}>
        <IconButton
          label={t('sivu2317', '筛选')}
          aria-pressed={isFilterRowOpen}
          data-works={isFiltered || undefined}
          onClick={() => onChange({ isFilterRowOpen: !isFilterRowOpen })}
        >
          <ListFilter size={16} />
        </IconButton>
        <IconButton
          ref={button}
          label={t('sivu892', '搜索')}
          aria-pressed={isSearchOpen}
          data-works={Boolean(search) || undefined}
          onClick={() => showSearch(!isSearchOpen)}
        >
          <Search size={16} />
        </IconButton>
        {isSearchOpen && (
          <search ref={box} className={css.search} onKeyDown={leave}>
            <SearchField
              placeholder={t('sivu231', '输入并搜索')}
              value={search}
              {...(!search && withoutIcon)}
              onChange={(text) => onChange({ search: text })}
            />
          </search>
        )}
        <span className={css.end}>{children}</span>
      </div>
      {isFilterRowOpen && <div className={css.filters}>{filters}</div>}
    </div>
  )
}
