import { missingLibraryOf } from '../../base/missing-library'
import type { useText } from './texts'

/** The host's error about a missing library, in the user's language; undefined for any other error. */
export function missingLibraryTexts(t: ReturnType<typeof useText>, error: Error | undefined) {
  const path = missingLibraryOf(error)
  if (!path) return undefined
  return {
    title: t('sivu2500', '找不到工作空间的文件夹'),
    description: t('sivu2501', '“{{path}}”不存在。请连接它所在的磁盘或将文件夹放回原处，然后重试。', {
      path,
    }),
  }
}
