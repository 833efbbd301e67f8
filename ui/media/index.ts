// Recordings: the player, their transcripts and subtitles.
//
// All views of a recording share its session. They observe it, and change it only through the store:
//
//   const session = useMediaSession(file)
//   session.shownLists, session.cues, session.job
//   await mediaSubtitleStore.changeLists(file, { transcript, translates }, { isEditorStep: true })

export { MediaSubtitleStore } from './session/media-subtitle-store'
