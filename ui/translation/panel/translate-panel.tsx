// Starts the translation of a book, document, web page or transcript, and lists its stored translations. The reader
// that shows the panel translates and stores the text.
import { Button, Progress, Switch } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { cn } from '../../common/class-names'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { LoadingLines } from '../../kit'
import { providerNames } from '../../plugins'
import css from '../form/form.module.css'
import { LanguagePair } from '../form/language-pair'
import { deletionOf, listStoredTranslations } from '../form/stored-entries'
import { GlossaryField } from '../glossary/glossary-field'
import {
  pluginSupportsTerminologyConstraint,
  serviceSupportsTerminologyConstraint,
} from '../glossary/terminology'
import { useGlossary, useIsGlossaryLoaded } from '../glossary/use-glossary'
import type {
  ExportMode,
  PanelDocument,
  ReadingMode,
  TranslateDeletion,
  TranslateStartParams,
  TranslateViewParams,
} from '../params'
import { PanelHistory } from './panel-history'
import { SourceField } from './source-field'
import { rememberChoice, toStartParams, translateIdOf, useTranslationChoice } from './translation-choice'

export interface TranslatePanelProps<Value> {
  curFile?: PanelDocument
  /**
   * A key is the translation's id, such as "zh_cn-my", followed by the unit in documents that
   * store units separately: "zh_cn-my-1".
   */
  translateContents?: ReadonlyMap<string, Value>
  /** The translation that the reader shows. */
  translateParams?: Partial<TranslateStartParams & TranslateViewParams>
  /** The chapters or paragraphs of a document that stores the translation of each under a key of its own. */
  unitIds?: readonly string[]
  /** Hides the history. */
  onlyTranslate?: boolean
  /**
   * Sets the variant of the panel: a transcript can have its original replaced, "md" offers export
   * modes, and only "link" or no value at all is treated as having units.
   */
  from?: 'md' | 'link' | 'transcript' | 'subtitles'
  startTranslate(params: TranslateStartParams): void
  switchView?(mode: ReadingMode, params: TranslateViewParams): void
  /** Without this callback the rows offer no export. */
  exportFile?(translateId: string, mode?: ExportMode): void
  /**
   * Receives both the remaining map and the keys to remove; this panel changes nothing in the
   * store itself.
   */
  deleteTranslateContents?(deletion: TranslateDeletion<Map<string, Value>>): void
}

export const TranslatePanel = observer(<Value,>(props: TranslatePanelProps<Value>) => {
  const { curFile, translateContents, translateParams, unitIds, from } = props
  const t = useText()
  const { pluginStore, settingStore } = useStores()
  const choice = useTranslationChoice(pluginStore, settingStore)
  const { source, languages } = choice
  const glossary = useGlossary('text', curFile, translateParams)
  const isGlossaryLoaded = useIsGlossaryLoaded(glossary)
  // The given value counts only at the first render; afterwards the switch alone decides.
  const [replaceOriginal, setReplaceOriginal] = useState(
    from === 'transcript' && Boolean(translateParams?.replaceOriginal),
  )

  const names = providerNames(pluginStore, choice.allServices, settingStore.settings.language)
  const hasUnits = !from || from === 'link'
  // Unit keys are split with the help of the known provider ids, because an id may itself contain
  // a hyphen. Documents without units pass no ids.
  const entries = listStoredTranslations(translateContents, hasUnits ? [...names.keys()] : undefined, unitIds)
  // The stored translation that matches the form, not the one on show in the reader. Another
  // source or target language selects another entry, and with it other progress and another button
  // label.
  const stored = source && entries.find(({ translateId }) => translateId === translateIdOf(source, languages))
  // Rounded down, so 199 of 200 units give 99 and the button does not offer a new translation
  // while a unit is missing. The cap covers more stored keys than units. Without units the
  // progress stays 0.
  const progress =
    stored && unitIds?.length ? Math.min(100, Math.floor((stored.keys.length * 100) / unitIds.length)) : 0
  const supportsGlossary =
    source?.kind === 'plugin'
      ? pluginSupportsTerminologyConstraint(source.id)
      : serviceSupportsTerminologyConstraint(source?.id)

  // Source, languages and progress are those of the render in which the button was clicked; the
  // glossary is read only after it has loaded.
  const start = async () => {
    if (!source) return
    // Must come before `toParams`, or the run could start without the stored terms.
    await glossary.load()
    // Saved at the start rather than on each pick, so a source that was only looked at does not
    // become the default.
    rememberChoice(settingStore, source, languages)
    // With units, a partial translation is continued: at 25% this is false and only the missing
    // units are translated. Without units, any stored translation means that the text is made
    // anew.
    const forceRetranslate = unitIds?.length ? progress === 100 : Boolean(stored)
    const fields = { fileId: curFile?.fileId, forceRetranslate, replaceOriginal }
    // The glossary fields replace the empty defaults of `toStartParams`; whether the source
    // supports terms decides what they hold.
    props.startTranslate(
      toStartParams(source, languages, { ...fields, ...glossary.toParams(supportsGlossary) }),
    )
  }

  // This return has to stay below all the hooks, since React needs them to run in the same order
  // in every render.
  if (!isGlossaryLoaded)
    return (
      <div className={cn(css.form, css.padded)}>
        <LoadingLines />
      </div>
    )
  return (
    <>
      <div className={cn(css.form, css.padded)}>
        <SourceField choice={choice} />
        <LanguagePair value={languages} onChange={choice.setLanguages} />
        {from === 'transcript' && (
          <Switch
            label={t('sivu2167', '直接替换原文')}
            description={t('sivu2168', '翻译完成后，直接用译文覆盖当前字幕原文，并保留原有时间轴。')}
            checked={replaceOriginal}
            onChange={(event) => setReplaceOriginal(event.currentTarget.checked)}
          />
        )}
        <GlossaryField draft={glossary} isSupported={!source || supportsGlossary} />
        {progress > 0 && <StoredProgress progress={progress} />}
        <Button variant="filled" fullWidth disabled={!source} onClick={start}>
          {progress === 100 ? t('sivu750', '重新翻译') : t('sivu321', '翻译')}
        </Button>
      </div>
      {/* Keys are grouped by the ids of the known services, so the list waits for them. */}
      {!props.onlyTranslate && choice.allServices && (
        <PanelHistory
          entries={entries}
          fileId={curFile?.fileId}
          shown={translateParams}
          nameOf={(id) => names.get(id) ?? id}
          hasExportModes={from === 'md'}
          onView={props.switchView}
          onExport={props.exportFile}
          onDelete={(entry) =>
            props.deleteTranslateContents?.(deletionOf(entry, translateContents, curFile?.fileId))
          }
        />
      )}
    </>
  )
})

/**
 * Shown only above 0, so a document without units never gets the bar.
 */
function StoredProgress({ progress }: { progress: number }) {
  const t = useText()
  const label = t('sivu749', '进度')
  return (
    <div>
      <div className={css.labelLine}>
        <span>{label}</span>
        <span>{progress}%</span>
      </div>
      <Progress value={progress} aria-label={label} />
    </div>
  )
}
