/*
 * Shows the contents of the open book in a popover and navigates to the entry that the user picks.
 * The button keeps only the open state. The list reduces the contents to two levels, asks the view
 * which entries the reader has passed, and marks and scrolls to the last of them.
 */
import { Popover, UnstyledButton } from '@mantine/core'
import { List } from 'lucide-react'
import { useState } from 'react'
import { cn } from '../../common/class-names'
import { customEvents, useBusEvent } from '../../common/events'
import { useText } from '../../common/texts'
import { IconButton, titleWhenCut } from '../../kit'
import { haveNumbers, lastPassedEntry, menuEntries, type TocEntry } from './book/contents'
import css from './contents-menu.module.css'
import type { OpenBook } from './open-book'

const WIDTH_PX = 300

export function ContentsMenu({ opened }: { opened: OpenBook }) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const close = () => setOpen(false)
  useBusEvent(customEvents.activeTab, close)
  return (
    <Popover
      opened={isOpen}
      onChange={setOpen}
      position="bottom-start"
      width={WIDTH_PX}
      trapFocus
      returnFocus
    >
      <Popover.Target>
        <IconButton
          label={t('sivu308', '目录')}
          disabled={!opened.book.contents.length}
          aria-pressed={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <List size={16} />
        </IconButton>
      </Popover.Target>
      <Popover.Dropdown className={css.dropdown}>
        <Contents opened={opened} close={close} />
      </Popover.Dropdown>
    </Popover>
  )
}

function Contents({ opened: { book, view }, close }: { opened: OpenBook; close(): void }) {
  const t = useText()
  // Computed once per mount. Mantine mounts the dropdown when it opens, so the mark is taken from
  // the position at that moment.
  const [entries] = useState(() => menuEntries(book.contents))
  // Rows are compared with this entry by identity, so it must come from the same `entries`:
  // another call of `menuEntries` may create a new object for the root.
  const [current] = useState(() => lastPassedEntry(entries, (target) => view.hasReached(target)))
  /** `place` is 0 for a top-level entry, or the number of a subentry, from 1. */
  const row = (entry: TocEntry, place: number, isNumbered = false) => (
    <UnstyledButton
      key={place}
      ref={entry === current ? scrollToMiddle : undefined}
      className={cn(css.row, !place && css.part, entry === current && 'sivu-marked')}
      aria-current={entry === current ? 'location' : undefined}
      data-autofocus={entry === current || undefined}
      disabled={!entry.target}
      onClick={() => {
        close()
        if (entry.target) void view.goTo(entry.target)
      }}
    >
      {isNumbered && <i>{place}.</i>}
      <span {...titleWhenCut}>{entry.label}</span>
    </UnstyledButton>
  )
  return (
    <nav className={css.contents}>
      <h2>{t('sivu308', '目录')}</h2>
      {entries.map((entry) => {
        // Decided for each group: one subentry such as "3.1 Parts" keeps its whole group free of
        // added numbers.
        const isNumbered = !haveNumbers(entry.subitems)
        return [row(entry, 0), ...entry.subitems.map((subitem, at) => row(subitem, at + 1, isNumbered))]
      })}
    </nav>
  )
}

/**
 * Serves as a ref, which React calls with null on removal. Being defined outside the component it
 * stays the same function, so a new rendering does not scroll again.
 */
function scrollToMiddle(row: HTMLElement | null) {
  row?.scrollIntoView({ block: 'center' })
}
