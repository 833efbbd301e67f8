import { useStores } from '../../../common/inject'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import { CueEditor } from './cue-editor'
import { CueFinder } from './cue-finder'

export interface OpenEditor {
  editor: CueEditor
  finder: CueFinder
}

const editors = new WeakMap<MediaSubtitleSession, OpenEditor>()

/** Returns the editor of a recording: one object for all screens, as long as the session lives. */
export function useCueEditor(session: MediaSubtitleSession): OpenEditor {
  const { mediaSubtitleStore } = useStores()
  const known = editors.get(session)
  if (known) return known
  const editor = new CueEditor(session, mediaSubtitleStore)
  const opened = { editor, finder: new CueFinder(session, editor) }
  editors.set(session, opened)
  return opened
}
