import { isRecord, textOf } from '../../../base/values'
import { formatFileSize } from '../../common/formats'
import {
  normalizePluginModelSupportLangs,
  normalizePluginModelSupportLangsTooltip,
  type PluginModelOption,
} from '../../plugins'

const MULTILINGUAL = /multi-?\s?l(ingual|anguage)|多[语語言]言?/i

export interface ModelFacts {
  size: string
  /** Set only for a model that knows several languages; empty when it doesn't name them. */
  languages: string | undefined
  languagesInFull: string
}

/** Returns what a recognition plugin reports about its model besides the name. */
export function factsOf({ raw }: PluginModelOption): ModelFacts {
  const supported = normalizePluginModelSupportLangs(raw) ?? ''
  const inFull = normalizePluginModelSupportLangsTooltip(raw)
  const isMultilingual = Boolean(inFull) || MULTILINGUAL.test(supported)
  return {
    size: isRecord(raw) ? sizeText(raw.size ?? raw.modelSize) : '',
    languages: isMultilingual ? supported : undefined,
    languagesInFull: inFull || supported,
  }
}

/** Reads a size in bytes as a number or as text; some plugins write a finished text such as "142 MB". */
function sizeText(size: unknown): string {
  const bytes = Number(size)
  if (Number.isFinite(bytes)) return bytes > 0 ? formatFileSize(bytes) : ''
  return textOf(size)
}
