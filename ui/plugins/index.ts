// The exports for other areas: plugins and prompt presets.
import { PageCode } from '../kit'

export * from './models'
export { PdfParsePluginSelector } from './pickers/pdf-parse-plugin-selector'
export { type PdfParsePluginSelection, usePdfParsePluginSelection } from './pickers/pdf-parse-selection'
export { PluginLogo } from './pickers/plugin-logo'
export { PluginOptionSelector } from './pickers/plugin-option-selector'
export * from './pickers/service-options'
export * from './pickers/transcription-choice'
export * from './plugin-records'
export { PluginStore } from './plugin-store'
export { providerNames } from './provider-names'
export type { ProviderModelGroup } from './providers'
export { PushRouter } from './push-router'
export { errorTextOf, unwrapPluginExecData } from './replies'
export { showPluginSettings } from './show-plugin-settings'
export type { BackgroundTasks, WhisperSegmentMessage } from './task-facade'
export * from './voices'

/** A page of the settings. The chat shows it too, to choose a preset. */
export const presetPage = new PageCode(async () => (await import('./presets/setting-agent')).SettingAgent)

/** Draws the settings screen that comes with a plugin. */
export const pluginDetailPage = new PageCode(
  async () => (await import('./screen/plugin-detail-view')).PluginDetailView,
)
