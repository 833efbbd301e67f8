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
  /** Whether the filters leave something out. One sees it while their row is closed. */
  isFiltered: boolean
  /** The buttons of the filter row. */
  filters: ReactNode
  /** At the right end. */
  children?: ReactNode
}

/** The button beside the field says already what it is for, and room is scarce. */
const noSign = { rightSection: null, rightSectionWidth: 0 }

/** Above a list: its search and its filters, both hidden until they are wanted. They work while they are hidden, too. */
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
              {...(!search && noSign)}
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
