// What other areas may use of plugins and prompt presets.
import { PageCode } from '../kit'

export { PluginStore } from './plugin-store'

/** A page of the settings; the chat shows it too, to choose from. */
export const presetPage = new PageCode(async () => (await import('./presets/setting-agent')).SettingAgent)
