// The list of a document's existing translations, at the foot of a panel.
import { Menu, UnstyledButton } from '@mantine/core'
import { ChevronDown, ChevronUp, Download, History, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { insidePanel } from '../../common/dropdowns'
import { useText } from '../../common/texts'
import { languageLabel } from '../../common/translation-languages'
import { confirm, IconButton, titleWhenCut } from '../../kit'
import type { ExportMode } from '../params'
import { readingModeTexts } from '../run/reading-mode-tabs'
import type { StoredTranslation } from './stored-entries'
import css from './stored-translations.module.css'

/**
 * The order here is the order in the export menu. `as const` keeps the literal types, so each mode
 * can index `readingModeTexts`.
 */
export const EXPORT_MODES = ['bilingual', 'translated'] as const

interface StoredTranslationsProps {
  entries: StoredTranslation[]
  currentId: string | undefined
  /** Returns the name of a service or plugin. */
  nameOf(id: string): string
  headerActions: ReactNode
  viewActions(entry: StoredTranslation): ReactNode
  /** Whether an export asks for its mode even when the entry is no translated file. */
  hasExportModes?: boolean
  /**
   * `mode` is undefined when the row exports without asking. Leaving out `onExport` removes the
   * export button from the rows.
   */
  onExport?(translateId: string, mode?: ExportMode): void
  /** Called after the user has confirmed. */
  onDelete(entry: StoredTranslation): void
}

export function StoredTranslations(props: StoredTranslationsProps) {
  const { entries, headerActions } = props
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  const Chevron = isOpen ? ChevronUp : ChevronDown
  // This return has to stay below the hooks, because React needs the same hooks on each render,
  // also when the last entry is deleted or the first one arrives.
  if (!entries.length) return null
  return (
    <section className={css.history}>
      <div className={css.heading}>
        <UnstyledButton className={css.toggle} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <History size={16} />
          <span>
            {t('sivu694', '翻译历史')}
            <sup>{entries.length}</sup>
          </span>
          <Chevron size={14} />
        </UnstyledButton>
        <div className={css.modes}>{headerActions}</div>
      </div>
      {isOpen && (
        <ul className={css.rows}>
          {entries.map((entry) => (
            <Row key={entry.translateId} entry={entry} {...props} />
          ))}
        </ul>
      )}
    </section>
  )
}

/**
 * Takes the props of the whole list next to its own `entry`, so a prop added to the list reaches
 * the rows without further code.
 */
function Row({ entry, ...props }: { entry: StoredTranslation } & StoredTranslationsProps) {
  const { currentId, nameOf, viewActions, hasExportModes, onExport, onDelete } = props
  const { translateId, lang, provider, plugin } = entry
  const t = useText()
  // The row removes nothing itself. After a confirmed deletion it stays until the parent passes
  // `entries` without it.
  const askAndDelete = async () => {
    const isConfirmed = await confirm({
      title: t('sivu697', '删除当前语言的翻译数据'),
      text: t('sivu698', '删除后将无法恢复'),
      action: t('sivu18', '删除'),
    })
    if (isConfirmed) onDelete(entry)
  }
  // `|| undefined` leaves `aria-current` off the other rows. The small text names the provider,
  // and the plugin after it if there is one: names A and B give "A · B". An entry with a plugin
  // asks for the export mode even without `hasExportModes`.
  return (
    <li className={css.row} aria-current={translateId === currentId || undefined}>
      <p className={css.name}>
        {languageLabel(t, lang)}
        <small {...titleWhenCut}>{(plugin ? [provider, plugin] : [provider]).map(nameOf).join(' · ')}</small>
      </p>
      {viewActions(entry)}
      {onExport && (
        <ExportButton
          asksForMode={hasExportModes || Boolean(plugin)}
          onExport={(mode) => onExport(translateId, mode)}
        />
      )}
      <IconButton size="sm" label={t('sivu18', '删除')} onClick={askAndDelete}>
        <Trash2 size={16} />
      </IconButton>
    </li>
  )
}

/**
 * Exports at once, without a mode, or opens a menu in which the user picks one of `EXPORT_MODES`.
 */
function ExportButton({
  asksForMode,
  onExport,
}: {
  asksForMode: boolean
  onExport(mode?: ExportMode): void
}) {
  const t = useText()
  // One button serves both cases. As the target of the menu it gets no click handler of its own,
  // since a click must then only open the menu and not start an export without a mode.
  const button = (
    <IconButton size="sm" label={t('sivu222', '导出')} onClick={asksForMode ? undefined : () => onExport()}>
      <Download size={16} />
    </IconButton>
  )
  if (!asksForMode) return button
  return (
    <Menu position="bottom-end" {...insidePanel}>
      <Menu.Target>{button}</Menu.Target>
      <Menu.Dropdown>
        {EXPORT_MODES.map((mode) => (
          <Menu.Item key={mode} onClick={() => onExport(mode)}>
            {t(...readingModeTexts[mode])}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}
