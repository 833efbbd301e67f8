// The stored translations of the translate panel, with the buttons that show them.
import { Button } from '@mantine/core'
import { useText } from '../../common/texts'
import type { StoredTranslation } from '../form/stored-entries'
import { EXPORT_MODES, StoredTranslations } from '../form/stored-translations'
import type { ExportMode, ReadingMode, TranslateViewParams } from '../params'
import { readingModeTexts } from '../run/reading-mode-tabs'

/**
 * The entries, names and export props go on to StoredTranslations untouched; the others decide
 * what the mode buttons show and report.
 */
interface PanelHistoryProps {
  entries: StoredTranslation[]
  fileId: string | undefined
  shown: Partial<TranslateViewParams> | undefined
  nameOf(id: string): string
  hasExportModes: boolean
  onView?(mode: ReadingMode, params: TranslateViewParams): void
  onExport?(translateId: string, mode?: ExportMode): void
  onDelete(entry: StoredTranslation): void
}

export function PanelHistory({ fileId, shown, onView, onDelete, ...list }: PanelHistoryProps) {
  const t = useText()
  const currentId = shown?.translateId
  // Undefined when the reader shows a translation that is not in the list; the header then offers
  // only the original, because the other modes need an entry.
  const current = list.entries.find(({ translateId }) => translateId === currentId)
  // A reader that gives no mode is taken to show both texts if it names a translation, and the
  // original if it does not.
  const currentMode = shown?.viewMode ?? (currentId ? 'bilingual' : 'original')

  const view = (viewMode: ReadingMode, entry: StoredTranslation | undefined) => {
    if (!entry) return onView?.(viewMode, { viewMode })
    // A click on the mode already shown is dropped, but a switch to the original always goes
    // through.
    if (entry === current && viewMode === currentMode && viewMode !== 'original') return
    const { lang, provider: pluginId, translateId, path: { dual, isAbsPath } = {} } = entry
    // The path of the bilingual file also sets `isPlugin`, so an entry without one is reported as
    // an ordinary stored text.
    onView?.(viewMode, {
      fileId,
      lang,
      pluginId,
      translateId,
      path: dual,
      isPlugin: Boolean(dual),
      isAbsPath,
      viewMode,
    })
  }
  const modeButton = (mode: ReadingMode, entry: StoredTranslation | undefined) => {
    const isShown = entry === current && mode === currentMode
    return (
      <Button
        key={mode}
        size="compact-xs"
        variant={isShown ? 'default' : 'subtle'}
        aria-pressed={isShown}
        disabled={!entry && mode !== 'original'}
        onClick={() => view(mode, entry)}
      >
        {t(...readingModeTexts[mode])}
      </Button>
    )
  }
  return (
    <StoredTranslations
      {...list}
      currentId={currentId}
      headerActions={
        currentId && (['original', ...EXPORT_MODES] as const).map((mode) => modeButton(mode, current))
      }
      viewActions={(entry) => EXPORT_MODES.map((mode) => modeButton(mode, entry))}
      onDelete={(entry) => {
        // The reader leaves the translation before its entry is deleted, so it is not left showing
        // a text that is gone. Deleting another row keeps the view.
        if (entry === current) view('original', entry)
        onDelete(entry)
      }}
    />
  )
}
