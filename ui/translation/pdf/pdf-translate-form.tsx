// The options of a whole-PDF translation.
import { Button, TextInput } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { textOf } from '../../../base/values'
import type { AgentService } from '../../common/ai-services'
import { host } from '../../common/host'
import { generatepid } from '../../common/ids'
import { type Stores, useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { type LanguageChoice, toLanguageChoice } from '../../common/translation-languages'
import { trackAction } from '../../common/usage'
import { toast } from '../../kit'
import css from '../form/form.module.css'
import { LanguagePair } from '../form/language-pair'
import { readLastChoice } from '../form/last-choice'
import {
  ConfigureButton,
  type NestedServiceEntry,
  NestedServiceSelector,
  type ServiceModel,
} from '../form/nested-service-selector'
import type { GlossaryDraft } from '../glossary/glossary-draft'
import { GlossaryField } from '../glossary/glossary-field'
import { serviceSupportsTerminologyConstraint } from '../glossary/terminology'
import type { PanelDocument } from '../params'
import { sourceLanguageOf } from '../service/types'
import { GlossaryExtractor } from './glossary-extractor'
import { showPdfPluginSettings } from './install-notice'
import { PDF_TRANSLATE_PLUGIN_ID, type PdfTranslateParams, type PdfTranslateViewParams } from './pdf-params'
import { resolvePdfService, storedPdfSettings } from './plugin-services'

/**
 * The panel passes these props through unchanged, so the form and the panel share one set of
 * parameters.
 */
export interface PdfTranslateFormProps {
  curFile?: PanelDocument
  /**
   * Keyed by translate id. The form only asks whether an id is present, to decide between a first
   * translation and a repeated one.
   */
  translateContents?: ReadonlyMap<string, unknown>
  /** The parameters of the translation that was started or is shown. */
  translateParams?: Partial<Omit<PdfTranslateParams, 'isPlugin'> & PdfTranslateViewParams>
  /**
   * Called once the glossary is loaded and the choice has been handed over for storing.
   */
  startTranslate?(params: PdfTranslateParams): void
  submitLabel?: string
  submitClassName?: string
  extraSubmitDisabled?: boolean
}

interface PdfTranslateConfigSectionProps extends PdfTranslateFormProps {
  /** The services that can translate. */
  services: NestedServiceEntry[]
  /** The services that can extract terms. */
  allServices: AgentService[] | undefined
  /**
   * Created by the panel, which shows this form only after the draft has loaded.
   */
  glossary: GlossaryDraft
}

/**
 * Works out the service and languages on each render from the user's picks, the plugin's settings
 * and the last choice. Only the picks are local state, so until the user changes something the
 * form follows the stores.
 */
export const PdfTranslateConfigSection = observer(
  ({ services, allServices, glossary, ...props }: PdfTranslateConfigSectionProps) => {
    const { curFile, translateParams } = props
    const t = useText()
    const stores = useStores()
    const { pluginStore, settingStore } = stores
    const stored = storedPdfSettings(pluginStore)
    const { cached } = readLastChoice(settingStore.settings)

    const [picked, pick] = useState<ServiceModel>()
    // A pick wins over the plugin's stored provider. The parameters of the shown translation and
    // the last choice count as used elsewhere, so they decide the service only when neither of the
    // first two names one. If the stored provider is no longer offered, the result is undefined
    // and the button stays disabled until the user picks a service.
    const selected = resolvePdfService(
      services,
      picked ?? { serviceId: textOf(stored.provider), modelId: textOf(stored.model) },
      { serviceId: translateParams?.pluginId || cached.pluginId, modelId: cached.modelName },
    )
    const [pickedLanguages, setLanguages] = useState<LanguageChoice>()
    // A picked pair is used as a whole. Without one, source and target fall back separately, first
    // to the shown translation and then to the last choice; `||` also passes over empty strings.
    const languages =
      pickedLanguages ??
      toLanguageChoice(
        translateParams?.sourceLang || sourceLanguageOf(cached),
        translateParams?.lang?.value || cached.lang,
      )
    // Without a selected service the glossary counts as supported, so the field isn't disabled
    // merely because nothing has been chosen yet.
    const supportsGlossary = !selected || serviceSupportsTerminologyConstraint(selected.serviceId)
    const [pageRange, setPageRange] = useState('')
    // A function and not a value, because `submit` has to ask again after its wait, when the
    // answer from the last render may be out of date.
    const isTranslating = () =>
      Boolean(curFile && pluginStore.getFileTasksByFileId(curFile.fileId, 'translate', 'processing').length)

    // The order matters: load the glossary, check for a running task, build the parameters, store
    // the choice and only then start.
    const submit = async () => {
      if (!selected) return
      // `toParams` below reads the draft, so loading has to finish first.
      await glossary.load()
      // Checked after the wait, since a task for the same file may have begun in the meantime.
      if (isTranslating())
        return void toast.error(t('sivu691', '文件正在翻译中'), t('sivu692', '请等待文件翻译完成'))
      // Gives ids such as "en-google-PDF2ZH". Model, source language and page range are not part
      // of the id, so translating again with only another model yields the same id and sets
      // `forceRetranslate`.
      const translateId = `${languages.targetLang}-${selected.serviceId}-${PDF_TRANSLATE_PLUGIN_ID}`
      // The two spreads fill in the languages and the glossary fields. A service without models
      // has the model id "", which becomes null here and so means the plugin's default model.
      const params: PdfTranslateParams = {
        provider: selected.serviceId,
        model: selected.modelId || null,
        ...languages,
        pageRange,
        prompt: textOf(stored.prompt),
        ...glossary.toParams(supportsGlossary),
        forceRetranslate: props.translateContents?.has(translateId) ?? false,
        translatePlugin: PDF_TRANSLATE_PLUGIN_ID,
        translateId,
        isPlugin: true,
        signalId: generatepid(),
      }
      rememberPdfChoice(stores, params)
      props.startTranslate?.(params)
      trackAction(host, `${PDF_TRANSLATE_PLUGIN_ID}-translate`, { fileClassify: curFile?.classify })
    }

    // The button ignores clicks whose `detail` is 2 or more, which drops the second press of a
    // double click. A key press has `detail` 0 and still submits. Disabling the button would not
    // be enough, because `submit` waits for the glossary before it starts anything.
    return (
      <>
        <div className={css.line}>
          <NestedServiceSelector
            label={t('sivu1588', '翻译服务')}
            title={t('sivu74', '请选择服务与模型')}
            placeholder={t('sivu1588', '翻译服务')}
            services={services}
            selected={selected}
            onSelect={pick}
          />
          <ConfigureButton label={t('sivu514', '查看插件')} onClick={showPdfPluginSettings} />
        </div>
        <LanguagePair value={languages} onChange={setLanguages} />
        <GlossaryField draft={glossary} isSupported={supportsGlossary}>
          {curFile?.fileId && (
            <GlossaryExtractor
              file={curFile}
              draft={glossary}
              disabled={!supportsGlossary}
              languages={languages}
              allServices={allServices}
            />
          )}
        </GlossaryField>
        <TextInput
          label={t('sivu674', '页面选择')}
          placeholder={t('sivu1592', '留空表示全部页面，例如：1-5,8,10-12')}
          value={pageRange}
          onChange={(event) => setPageRange(event.currentTarget.value)}
        />
        <Button
          variant="filled"
          className={props.submitClassName}
          disabled={!selected || isTranslating() || props.extraSubmitDisabled}
          onClick={({ detail }) => detail < 2 && submit()}
        >
          {props.submitLabel ?? t('sivu321', '翻译')}
        </Button>
      </>
    )
  },
)

/**
 * Stores the choice in the plugin's configuration and in two settings. On the next visit the form
 * prefers the plugin's configuration to the last choice.
 */
function rememberPdfChoice(
  { pluginStore, settingStore }: Stores,
  { provider, model, targetLang: lang, sourceLang, translatePlugin: translatePluginId }: PdfTranslateParams,
) {
  // Not awaited: if storing fails, the error is logged and the translation starts all the same.
  pluginStore
    .mergePluginConfig(translatePluginId, { provider, model })
    .catch((error) => console.error('The chosen translation service was not stored:', error))
  // Uses the field names that the form reads from `cached`.
  settingStore.updateSetting('translateCached', {
    pluginId: provider,
    modelName: model,
    lang,
    sourceLang,
    translatePluginId,
  })
  // Holds the same choice under the names `serviceId` and `modelId`, without the source language.
  settingStore.updateSetting('agentTranslateCached', {
    serviceId: provider,
    modelId: model,
    lang,
    translatePluginId,
  })
}
