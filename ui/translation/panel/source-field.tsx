/*
 * Lets the user pick the plugin or AI service that translates, with a button beside the menu that
 * opens the matching settings. The choice itself lives with the caller: the menu shows
 * `choice.source` and hands each pick back through `setSource`, converting ids on the way in and
 * out.
 */
import { customEvents, eventBus } from '../../common/events'
import { useText } from '../../common/texts'
import css from '../form/form.module.css'
import { ConfigureButton, NestedServiceSelector } from '../form/nested-service-selector'
import { NoServiceNotice } from '../form/no-service-notice'
import { fromMenuChoice, toMenuChoice, toMenuEntries } from './sources'
import type { TranslationChoice } from './translation-choice'

export function SourceField({ choice }: { choice: TranslationChoice }) {
  const { sources, allServices, source, setSource } = choice
  const t = useText()
  const entries = toMenuEntries(sources)
  // An empty menu counts as a missing service only after the services have arrived; before that
  // the selector stays.
  if (allServices && !entries.length) return <NoServiceNotice />
  // Without a source the button leads to the service settings.
  const settingsPage =
    source?.kind === 'plugin' ? { tab: 'aiPlugin', aiPluginId: source.id } : { tab: 'agentService' }
  return (
    <div className={css.line}>
      <NestedServiceSelector
        label={t('sivu747', '翻译来源')}
        title={t('sivu746', '选择翻译来源')}
        placeholder={t('sivu746', '选择翻译来源')}
        services={entries}
        selected={source && toMenuChoice(source)}
        onSelect={(picked) => setSource(fromMenuChoice(picked))}
      />
      <ConfigureButton
        label={t('sivu748', '配置来源')}
        onClick={() => eventBus.emit(customEvents.showSetting, settingsPage)}
      />
    </div>
  )
}
