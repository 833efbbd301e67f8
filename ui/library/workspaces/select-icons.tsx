/*
 * Draws two captioned grids of icon buttons and reports the id of the one that is clicked. The
 * selection belongs to the caller. Focus is moved directly in the DOM, without any state, by a key
 * handler on each grid.
 */
import { ActionIcon } from '@mantine/core'
import type { KeyboardEvent } from 'react'
import { Icon } from '../../common/icon'
import { useText } from '../../common/texts'
import { FolderColorIcons, FolderIcons } from './icon-tables'
import css from './select-icons.module.css'

interface SelectIconsProps {
  /** The chosen icon. */
  icon?: string
  onSelect(icon: string): void
}

/** The icons for folders and workspaces. Tab reaches one of them, the arrow keys the others. */
export function SelectIcons({ icon, onSelect }: SelectIconsProps) {
  const t = useText()
  const groups = [
    { caption: t('sivu217', '基础图标'), icons: FolderIcons },
    { caption: t('sivu218', '彩色图标'), icons: FolderColorIcons },
  ]
  // Each grid has its own tab stop. Where the chosen icon is absent, `indexOf` gives -1, which is
  // raised to 0, so the first icon takes it.
  return (
    <div className={css.icons}>
      {groups.map(({ caption, icons }) => (
        <section key={caption} aria-label={caption}>
          <div className={css.caption}>{caption}</div>
          <div className={css.grid} role="listbox" aria-label={caption} onKeyDown={moveFocus}>
            {icons.map((id, index) => (
              <ActionIcon
                key={id}
                role="option"
                aria-label={id.replace(/^.*:/, '').replaceAll('-', ' ')}
                aria-selected={id === icon}
                tabIndex={index === Math.max(0, icons.indexOf(icon ?? '')) ? 0 : -1}
                onClick={() => onSelect(id)}
              >
                <Icon icon={id} size={20} />
              </ActionIcon>
            ))}
          </div>
        </section>
      ))}
    </div>
  )
}

/**
 * Must equal the number of columns in the style sheet, or up and down would leave the column.
 */
const COLUMNS = 6
const steps: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
}

/**
 * From index 8, down focuses 14 and left focuses 7. Past either end there is no element, so the
 * focus stays where it is.
 */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = steps[event.key]
  if (!step) return
  event.preventDefault()
  const icons = [...event.currentTarget.children] as HTMLElement[]
  icons[icons.indexOf(event.target as HTMLElement) + step]?.focus()
}
