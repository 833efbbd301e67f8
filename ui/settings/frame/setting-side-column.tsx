/*
 * Draws the column of the settings from the shared list of entries. Single pages and tabs inside
 * groups use the same row properties, so both mark the shown page and report a click in the same
 * way, while a click on a group only folds or unfolds it.
 */
import { NavLink } from '@mantine/core'
import { useText } from '../../common/texts'
import { type SettingTab, settingEntries } from './entries'
import css from './setting-panel.module.css'

interface SettingSideColumnProps {
  tab: string
  /** Also called for the tab that is shown, whose page then returns to its start view. */
  onSelect(tab: string): void
}

/**
 * Filtered once when the module loads, so a group that gets its first tab later would stay hidden.
 */
const entries = settingEntries.filter((entry) => !('tabs' in entry) || entry.tabs.length > 0)

export function SettingSideColumn({ tab, onSelect }: SettingSideColumnProps) {
  const t = useText()
  // `undefined` leaves the attributes off the other rows, so only the shown page is marked as
  // current and asks for the focus.
  const rowOf = ({ value, label }: SettingTab) => ({
    component: 'button' as const,
    label: t(...label),
    active: value === tab,
    'aria-current': value === tab ? ('page' as const) : undefined,
    'data-autofocus': value === tab || undefined,
    onClick: () => onSelect(value),
  })
  return (
    <nav className={css.side} aria-label={t('sivu191', '设置')}>
      {entries.map((entry) => {
        const icon = <entry.icon size={16} />
        // After this return the entry can only be a group.
        if (!('tabs' in entry)) return <NavLink key={entry.value} {...rowOf(entry)} leftSection={icon} />
        return (
          <NavLink
            key={entry.value}
            component="button"
            label={t(...entry.label)}
            leftSection={icon}
            defaultOpened
            childrenOffset={26}
          >
            {entry.tabs.map((inner) => (
              <NavLink key={inner.value} {...rowOf(inner)} />
            ))}
          </NavLink>
        )
      })}
    </nav>
  )
}
