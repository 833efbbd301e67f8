import { useEffect } from 'react'
import { useStores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import type { MediaSubtitleSession } from './media-subtitle-session'

/**
 * Returns the file's session and starts loading it, or null for a record without an id. Read it in an `observer`
 * component.
 */
export function useMediaSession(file: LibraryFileRecord): MediaSubtitleSession | null {
  const { mediaSubtitleStore } = useStores()
  useEffect(() => mediaSubtitleStore.addView(file), [mediaSubtitleStore, file])
  return mediaSubtitleStore.getSession(file.fileId) ?? mediaSubtitleStore.ensureSession(file)
}
