import { useInViewport } from '@mantine/hooks'
import { startTransition, useEffect, useState } from 'react'
import { isMediaSubtitleFile } from '../../../base/subtitles/media-files'
import type { Stores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { Page, PageCode } from '../../kit'

const panel = new PageCode(async () => (await import('./subtitle-panel')).MediaSubtitlePanel)

const PREPARE_DELAY_MS = 500 // The picture and the transcript beside the panel are drawn first.

/** The side panel with the subtitles of the open recording. */
export const SubtitlePane = ({ file }: { file?: LibraryFileRecord }) =>
  file && <PreparedPanel key={file.fileId} file={file} />

/**
 * Waits until the panel is shown or the window is idle, since its many fields take longer to draw than the whole
 * player.
 */
function PreparedPanel({ file }: { file: LibraryFileRecord }) {
  const { ref, inViewport } = useInViewport()
  const [isNeeded, setNeeded] = useState(false)
  if (inViewport && !isNeeded) setNeeded(true)
  useEffect(() => {
    const prepare = () => startTransition(() => setNeeded(true))
    const timer = setTimeout(() => requestIdleCallback(prepare), PREPARE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <div ref={ref} style={{ height: '100%' }}>
      {isNeeded && <Page code={panel} file={file} />}
    </div>
  )
}

/** True from the first cue on. It stays true after the last cue was deleted, since the panel can undo that. */
export function hasSubtitles(file: LibraryFileRecord | undefined, { mediaSubtitleStore }: Stores): boolean {
  const session = isMediaSubtitleFile(file) && file && mediaSubtitleStore.ensureSession(file)
  if (!session) return false
  return session.transcript.length > 0 || session.baseline.transcript.length > 0
}
