import { isMediaSubtitleFile } from '../../../base/subtitles/media-files'
import type { Stores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { Page, PageCode } from '../../kit'

const panel = new PageCode(async () => (await import('./subtitle-panel')).MediaSubtitlePanel)

/** The subtitles of the recording beside which it stands. */
export const SubtitlePane = ({ file }: { file?: LibraryFileRecord }) =>
  file && <Page key={file.fileId} code={panel} file={file} />

/** With the first cue. It stays when the last one has been deleted, since that can be undone there. */
export function hasSubtitles(file: LibraryFileRecord | undefined, { mediaSubtitleStore }: Stores): boolean {
  const session = isMediaSubtitleFile(file) && file && mediaSubtitleStore.ensureSession(file)
  if (!session) return false
  return session.transcript.length > 0 || session.baseline.transcript.length > 0
}
