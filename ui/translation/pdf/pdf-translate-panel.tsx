// The panel for translating a whole PDF, with the list of its stored translations.
import { Button } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { cn } from '../../common/class-names'
import { useStores } from '../../common/inject'
import { useAgentServices } from '../../common/service-selector/agent-services'
import { useText } from '../../common/texts'
import { languageLabel } from '../../common/translation-languages'
import { LoadingLines } from '../../kit'
import { providerNames } from '../../plugins'
import css from '../form/form.module.css'
import { NoServiceNotice } from '../form/no-service-notice'
import { deletionOf, listStoredTranslations, type StoredTranslation } from '../form/stored-entries'
import { StoredTranslations } from '../form/stored-translations'
import { useGlossary, useIsGlossaryLoaded } from '../glossary/use-glossary'
import type { ExportMode, TranslateDeletion } from '../params'
import { InstallNotice } from './install-notice'
import { PDF_TRANSLATE_PLUGIN_ID, type PdfTranslateViewParams } from './pdf-params'
import { PdfTranslateConfigSection, type PdfTranslateFormProps } from './pdf-translate-form'
import { usePdfTranslateServices } from './plugin-services'

export interface PdfTranslatePanelProps extends PdfTranslateFormProps {
  /** Hides the history. */
  onlyTranslate?: boolean
  /** Whether the panel has no padding, for a dialog that has its own. */
  isFlush?: boolean
  /**
   * `params` come with 'translated' only; going back to the original needs none.
   */
  switchView?(mode: 'original' | 'translated', params?: PdfTranslateViewParams): void
  exportFile?(translateId: string, mode: ExportMode): void
  /** See `deletePdfTranslation`. */
  deleteTranslateContents?(deletion: TranslateDeletion<Map<string, unknown>>): void
}

/**
 * Chooses between four contents for the upper part: loading lines, the install notice, the notice
 * that no service is available, and the form. The history below uses the same props, and a press
 * there reaches the owner through `switchView`, `exportFile` and `deleteTranslateContents`.
 */
export const PdfTranslatePanel = observer((props: PdfTranslatePanelProps) => {
  const { curFile, translateContents, switchView, exportFile } = props
  const t = useText()
  const { pluginStore, settingStore } = useStores()
  const { services: allServices } = useAgentServices()
  // Undefined has two meanings, either that the plugin isn't installed or that its answer is
  // pending; `isInstalled` tells them apart. An empty list is an answer: the plugin offers no
  // service.
  const services = usePdfTranslateServices(pluginStore, allServices)
  // Created here and not in the form, so that the panel can hold back the form until the draft is
  // loaded.
  const glossary = useGlossary('pdf', curFile, props.translateParams)
  const isGlossaryLoaded = useIsGlossaryLoaded(glossary)
  const isInstalled = pluginStore.mainConfig.has(PDF_TRANSLATE_PLUGIN_ID)
  const names = providerNames(pluginStore, allServices, settingStore.settings.language)
  // The same map can hold translations made by other means; only those of this plugin belong in
  // this list.
  const entries = listStoredTranslations(translateContents).filter(
    ({ plugin }) => plugin === PDF_TRANSLATE_PLUGIN_ID,
  )
  // While this is set, the history offers a button to switch back to the original.
  const currentId = props.translateParams?.translateId

  // Does nothing for the translation that is already current. For another one it passes on the
  // bilingual file; an entry without such a file is sent with `isPlugin` false and no path.
  const view = ({ lang, provider, translateId, path }: StoredTranslation) => {
    if (translateId === currentId) return
    switchView?.('translated', {
      fileId: curFile?.fileId,
      lang: { label: languageLabel(t, lang), value: lang },
      pluginId: provider,
      translateId,
      path: path?.dual,
      isPlugin: Boolean(path?.dual),
      isAbsPath: path?.isAbsPath,
    })
  }
  const remove = (entry: StoredTranslation) => {
    // Leaves the translation before its deletion is requested, so that the view is told to show
    // the original first. Deleting any other entry leaves the view alone.
    if (entry.translateId === currentId) switchView?.('original')
    props.deleteTranslateContents?.(deletionOf(entry, translateContents, curFile?.fileId))
  }

  const formClass = cn(css.form, !props.isFlush && css.padded)
  // Tests for undefined and not for length. The notice is used when there are no services to show,
  // so an empty list, which is truthy, gives the service notice. Once loading is over, undefined
  // can only mean that the plugin isn't installed.
  const notice = services ? <NoServiceNotice /> : <InstallNotice />
  // The history waits too, since a notice that replaces the form would move it away from under the pointer.
  if (isInstalled && !(services && isGlossaryLoaded))
    return (
      <div className={formClass}>
        <LoadingLines />
      </div>
    )
  // The history doesn't depend on the services, so stored translations can still be opened and
  // deleted when a notice stands in place of the form. An export without a mode is bilingual.
  return (
    <>
      <div className={formClass}>
        {services?.length ? (
          <PdfTranslateConfigSection
            {...props}
            services={services}
            allServices={allServices}
            glossary={glossary}
          />
        ) : (
          notice
        )}
      </div>
      {!props.onlyTranslate && (
        <StoredTranslations
          entries={entries}
          currentId={currentId}
          nameOf={(id) => names.get(id) ?? id}
          headerActions={
            currentId && (
              <Button size="xs" onClick={() => switchView?.('original')}>
                {t('sivu695', '切换原文')}
              </Button>
            )
          }
          viewActions={(entry) => (
            <Button size="xs" variant="subtle" onClick={() => view(entry)}>
              {t('sivu696', '查看')}
            </Button>
          )}
          onExport={exportFile && ((translateId, mode = 'bilingual') => exportFile(translateId, mode))}
          onDelete={remove}
        />
      )}
    </>
  )
})
