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
  /** Only of a model that knows several languages; empty when it doesn't name them. */
  languages: string | undefined
  languagesInFull: string
}

/** What a recognition plugin says of its model beyond the name. */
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

/** Bytes as a number or as text; some plugins write a finished text such as "142 MB". */
function sizeText(size: unknown): string {
  const bytes = Number(size)
  if (Number.isFinite(bytes)) return bytes > 0 ? formatFileSize(bytes) : ''
  return textOf(size)
}
