/*
 * Reads and writes the remembered choices for re-segmentation in the general settings. Reading
 * tolerates absent or malformed values and yields a full set of fields, and writing builds on
 * reading, so a partial change is stored as a complete record.
 */
import { normalizeMaxCharsPerLine } from '../../../../base/subtitles/transcript'
import { isRecord, textOf } from '../../../../base/values'
import type { SettingStore } from '../../../common/setting-store'

const SETTING = 'agentTranscriptSegmentCached'

export interface SegmentationSettings {
  serviceId: string
  modelId: string
  maxCharsPerLine: number
}

/** Returns the last choice or, before the first one, the service and model of the chat. */
export function readSegmentationSettings({ settings }: Pick<SettingStore, 'settings'>): SegmentationSettings {
  // A value that is no record counts as empty, so the fields below fall through to the chat's
  // choice or the normalized length.
  const [own, chat] = [settings[SETTING], settings.agentChatCached].map((value) =>
    isRecord(value) ? value : {},
  )
  return {
    serviceId: textOf(own?.serviceId) || textOf(chat?.serviceId),
    modelId: textOf(own?.modelId) || textOf(chat?.modelId),
    maxCharsPerLine: normalizeMaxCharsPerLine(own?.maxCharsPerLine),
  }
}

export function rememberSegmentationSettings(
  store: Pick<SettingStore, 'settings' | 'updateSetting'>,
  changes: Partial<SegmentationSettings>,
) {
  const stored = store.settings[SETTING]
  // Later spreads win: other stored keys are kept, the known fields are normalized, and the
  // changes come last. Saving only a length of 20 thus also stores the service and model in
  // effect, even if they came from the chat, and they no longer follow it.
  store.updateSetting(SETTING, {
    ...(isRecord(stored) && stored),
    ...readSegmentationSettings(store),
    ...changes,
  })
}
