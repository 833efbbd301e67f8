/*
 * The bar that decides how papers are shown: as a table or cards, filtered by title, or favourites
 * only. The view belongs to the parent; each control reports just the field it changes, and the
 * parent merges that into the view. Only whether the filter field is open is kept here.
 */
import { SegmentedControl, Tooltip } from '@mantine/core'
import { LayoutGrid, type LucideIcon, Rows3, Search, Star } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { useText } from '../../common/texts'
import { IconButton, SearchField } from '../../kit'
import css from './arxiv-page.module.css'

export interface View {
  mode: 'list' | 'card'
  /** The text that shown titles contain. */
  filter: string
  isFavouritesOnly: boolean
}

export const initialView: View = { mode: 'list', filter: '', isFavouritesOnly: false }

interface ViewBarProps {
  view: View
  onChange(changes: Partial<View>): void
  /** Shown at the left end of the bar. */
  children: ReactNode
}

export function ViewBar({ view, onChange, children }: ViewBarProps) {
  const t = useText()
  // Separate from the filter text: closing the field doesn't clear it. After typing "graph" and
  // closing, the filter still applies, and the button stays pressed because `filter` isn't empty.
  const [isFilterOpen, setFilterOpen] = useState(false)
  const { mode, filter, isFavouritesOnly } = view
  return (
    <div className={css.viewBar}>
      {children}
      {isFilterOpen && (
        <search onKeyDown={leaveOnEnter}>
          <SearchField
            autoFocus
            w={200}
            placeholder={t('sivu885', '请输入搜索词')}
            value={filter}
            {...(!filter && { rightSection: null })} // The button beside the field already shows the search icon.
            onChange={(text) => onChange({ filter: text })}
          />
        </search>
      )}
      <IconButton
        label={t('sivu2734', '按标题筛选')}
        aria-pressed={isFilterOpen || Boolean(filter)}
        onClick={() => setFilterOpen(!isFilterOpen)}
      >
        <Search size={16} />
      </IconButton>
      <IconButton
        label={t('sivu2735', '只看收藏')}
        aria-pressed={isFavouritesOnly}
        onClick={() => onChange({ isFavouritesOnly: !isFavouritesOnly })}
      >
        <Star size={16} fill={isFavouritesOnly ? 'var(--ink)' : 'var(--line-strong)'} />
      </IconButton>
      <SegmentedControl<View['mode']>
        className={`table-selected-popover ${css.modes}`}
        ml={4}
        value={mode}
        onChange={(chosen) => onChange({ mode: chosen })}
        data={[
          { value: 'list', label: <ModeSign icon={Rows3} label={t('sivu2381', '表格')} /> },
          { value: 'card', label: <ModeSign icon={LayoutGrid} label={t('sivu2736', '卡片')} /> },
        ]}
      />
    </div>
  )
}

/**
 * The icon is the whole label of a segment, so it carries the accessible name that a text would
 * give.
 */
const ModeSign = ({ icon: Sign, label }: { icon: LucideIcon; label: string }) => (
  <Tooltip label={label}>
    <Sign size={16} role="img" aria-label={label} />
  </Tooltip>
)

/**
 * The filter already applies on each keystroke, so Enter only takes the focus away. While an input
 * method is composing, Enter confirms the characters, and leaving then would interrupt the typing.
 * The key event bubbles up to `search`, so `target` is the element that had the focus.
 */
function leaveOnEnter({ key, target, nativeEvent }: KeyboardEvent) {
  if (key === 'Enter' && !nativeEvent.isComposing) (target as HTMLElement).blur()
}
