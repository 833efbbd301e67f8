/*
 * Shows the quick-translate window, where a draft is typed, submitted and translated in place.
 * Pressing Enter, the button or a new source or language calls `quick.submit()`, and none of them
 * starts a translation directly. An effect watches `quick.submitted` and starts or cancels the
 * translation, whose `result` is then rendered below the draft. The `QuickWindow` object holds the
 * shared state, so the components keep none of the text themselves.
 */
import { Button, Textarea } from '@mantine/core'
import { useWindowEvent } from '@mantine/hooks'
import { Copy, Pin, PinOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useEffectEvent } from 'react'
import { findTranslationLanguage } from '../../../base/translation/languages'
import { hasOpenDropdown } from '../../common/dropdowns'
import { describeError } from '../../common/errors/describe-error'
import { useText } from '../../common/texts'
import { copyText, IconButton, LoadingLines } from '../../kit'
import { LanguagePair } from '../form/language-pair'
import { SourceField } from '../panel/source-field'
import {
  rememberChoice,
  type TranslationChoice,
  toStartParams,
  useTranslationChoice,
} from '../panel/translation-choice'
import css from './quick.module.css'
import type { QuickWindow } from './quick-window'

export const QuickPage = observer(({ quick }: { quick: QuickWindow }) => {
  const t = useText()
  const choice = useQuickChoice(quick)
  useWindowEvent(
    'keydown',
    ({ key, isComposing }) => {
      // Escape during composition belongs to the input method, and with an open dropdown it should
      // close only that. Listening in the capture phase lets this check run before the dropdown
      // handles the key, while it still counts as open.
      if (key === 'Escape' && !isComposing && !hasOpenDropdown(document)) void quick.close()
    },
    { capture: true },
  )
  // Runs after the page has rendered the submitted text, so the mark isn't set before the text is
  // in the document; an empty submission sets none.
  useEffect(() => {
    if (quick.submitted.text) performance.mark('quick-text-shown')
  }, [quick.submitted])
  // Shift+Enter still adds a line, and an Enter that confirms input-method text doesn't submit.
  const submitOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Without this, Enter would also add a line break to the draft.
    event.preventDefault()
    quick.submit()
  }
  // The icon shows the current state, not what a press would do.
  const PinIcon = quick.isPinned ? Pin : PinOff
  return (
    <main className={css.page}>
      <title>{t('sivu2694', '快速翻译')}</title>
      <div className={css.top}>
        <SourceField choice={choice} />
        <IconButton
          size={32}
          label={t('sivu2692', '保持窗口打开')}
          aria-pressed={quick.isPinned}
          onClick={() => quick.togglePinned()}
        >
          <PinIcon size={16} />
        </IconButton>
      </div>
      <LanguagePair value={choice.languages} onChange={choice.setLanguages} />
      <Textarea
        autoFocus
        rows={6}
        dir="auto"
        classNames={{ input: css.text }}
        aria-label={t('sivu465', '原文')}
        placeholder={t('sivu2693', '输入或粘贴文本，按 Enter 翻译')}
        value={quick.draft}
        onChange={(event) => quick.setDraft(event.currentTarget.value)}
        onKeyDown={submitOnEnter}
      />
      <Result quick={quick} canTranslate={Boolean(choice.source)} />
    </main>
  )
})

/**
 * Not every phase of `result` carries a text or a language, hence the `in` checks. Text that
 * arrives during a run replaces the loading lines at once, but it can be copied only when the
 * phase is 'done'. After a failure the same button offers a retry, which submits the current
 * draft.
 */
const Result = observer(({ quick, canTranslate }: { quick: QuickWindow; canTranslate: boolean }) => {
  const t = useText()
  const { result } = quick.translation
  const language = 'lang' in result ? findTranslationLanguage(result.lang) : undefined
  return (
    <>
      <section
        className={css.result}
        aria-label={t('sivu466', '译文')}
        aria-busy={result.phase === 'running'}
      >
        {result.phase === 'running' && !result.text && <LoadingLines />}
        {'text' in result && (
          <p className={css.text} lang={language?.tag} dir={language?.direction}>
            {result.text}
          </p>
        )}
        {result.phase === 'failed' && (
          <p className={css.failure} role="alert">
            {describeError(result.reason)}
          </p>
        )}
      </section>
      <div className={css.foot}>
        <Button
          leftSection={<Copy size={16} />}
          disabled={result.phase !== 'done'}
          onClick={() => 'text' in result && copyText(result.text)}
        >
          {t('sivu82', '复制译文')}
        </Button>
        <Button
          variant="filled"
          disabled={!canTranslate || !quick.draft.trim()}
          onClick={() => quick.submit()}
        >
          {result.phase === 'failed' ? t('sivu331', '重试') : t('sivu321', '翻译')}
        </Button>
      </div>
    </>
  )
})

/** Translates the submitted text as soon as a source is known, and again when the user chooses another one. */
function useQuickChoice(quick: QuickWindow): TranslationChoice {
  const { pluginStore, settingStore, translation, submitted, arePluginsLoaded } = quick
  const choice = useTranslationChoice(pluginStore, settingStore)
  const { source, languages } = choice
  // Text submitted before the plugins are loaded isn't lost: the effect runs again when this turns
  // true.
  const isReady = arePluginsLoaded && Boolean(source)
  // An effect event sees the latest source and languages without making them dependencies of the
  // effect. A change of either thus starts nothing by itself; the setters below submit explicitly.
  const translate = useEffectEvent((content: typeof submitted) => {
    // Submitting an empty text cancels the translation, so no earlier one goes on running.
    if (!source || !content.text) return translation.cancel()
    rememberChoice(settingStore, source, languages)
    void translation.start(content, toStartParams(source, languages, { fileId: content.curFile?.fileId }))
  })
  useEffect(() => {
    if (isReady) translate(submitted)
  }, [isReady, submitted])
  // Wraps the setters, so that a pick in the source field or the language pair also translates
  // again. The list of services stays undefined until the plugins are loaded, so an incomplete
  // list isn't offered.
  return {
    ...choice,
    allServices: arePluginsLoaded ? choice.allServices : undefined,
    // The pick is stored before submitting, so that the translation that follows uses the new
    // source.
    setSource(picked) {
      choice.setSource(picked)
      quick.submit()
    },
    setLanguages(picked) {
      choice.setLanguages(picked)
      quick.submit()
    },
  }
}
