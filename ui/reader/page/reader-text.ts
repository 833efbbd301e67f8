import { useCallback } from 'react'
import { type TextKey, useText } from '../../common/texts'
import { type ReaderTextKey, SIVU_DEFAULTS } from '../constants'

/**
 * Returns the texts for keys that are stored as data, such as names of colours and menu entries. Text that is no key is
 * returned unchanged.
 */
export function useReaderText(): (key: string) => string {
  const t = useText()
  return useCallback((key) => t(key as TextKey, SIVU_DEFAULTS[key as ReaderTextKey] ?? key), [t])
}
