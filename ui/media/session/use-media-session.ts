import { useEffect } from 'react'
import { useStores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import type { MediaSubtitleSession } from './media-subtitle-session'

/** The file's session, which begins to load. Read it in an `observer` component. Null for a record without an id. */
export function useMediaSession(file: LibraryFileRecord): MediaSubtitleSession | null {
  const { mediaSubtitleStore } = useStores()
  useEffect(() => void mediaSubtitleStore.hydrateFile(file), [mediaSubtitleStore, file])
  return mediaSubtitleStore.getSession(file.fileId) ?? mediaSubtitleStore.ensureSession(file)
}
