import { useCallback } from 'react'
import { type TextKey, useText } from '../../common/texts'
import { type ReaderTextKey, SIVU_DEFAULTS } from '../constants'

/** For keys held as data: names of colours, entries of menus. What is no key shows as it is. */
export function useReaderText(): (key: string) => string {
  const t = useText()
  return useCallback((key) => t(key as TextKey, SIVU_DEFAULTS[key as ReaderTextKey] ?? key), [t])
}
