// Recordings: the player, their transcripts and subtitles.
//
// All views of a recording share its session. They observe it, and change it only through the store:
//
//   const session = useMediaSession(file)
//   session.shownLists, session.cues, session.job
//   await mediaSubtitleStore.changeLists(file, { transcript, translates }, { isEditorStep: true })

export type { MediaJob, RunningExport } from './session/media-job'
export type { MediaLists, MediaSubtitleSession } from './session/media-subtitle-session'
export { MediaSubtitleStore } from './session/media-subtitle-store'
export { translateCues } from './session/translate-cues'
export { useMediaSession } from './session/use-media-session'
