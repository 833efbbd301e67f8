import { timeToSeconds } from '../../../../base/subtitles/times'
import { customEvents, eventBus } from '../../../common/events'
import { storeMessage } from '../../../common/texts'
import { copyText } from '../../../kit'
import { addCueToNote } from '../../cue-quote'
import type { MediaSubtitleSession } from '../../session/media-subtitle-session'
import type { CueEditor } from '../editor/cue-editor'

/**
 * The actions of a row's buttons. All rows share one object, so that a row is drawn again only when its cue changes.
 */
export interface RowActions {
  openForm(index: number, caret?: number): void
  insertBelow(index: number): void
  delete(index: number): void
  copy(text: string): void
  addToNote(index: number): void
  seek(stamp: string): void
}

export const rowActionsFor = (session: MediaSubtitleSession, editor: CueEditor): RowActions => ({
  openForm: editor.openForm,
  insertBelow: editor.insertBelow,
  delete: editor.delete,
  addToNote: (index) => addCueToNote(session, index),
  copy: (text) => copyText(text, storeMessage('sivu618', '字幕内容已复制')),
  seek: (stamp) =>
    eventBus.emit(customEvents.mediaSubtitleSeekRequested, {
      fileId: session.fileId,
      time: timeToSeconds(stamp),
    }),
})
