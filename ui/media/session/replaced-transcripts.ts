// Keeps the cues and translations that were replaced, so that the editor can undo that when the recording is opened. Most
// recordings are not open when they are transcribed, for instance in a batch.
import { observable, runInAction } from 'mobx'
import { normalizeTranslateContentsMap } from '../../../base/subtitles/state'
import { normalizeTranscriptList } from '../../../base/subtitles/transcript'
import { customEvents, eventBus } from '../../common/events'
import type { ReplacedTranscript } from './media-subtitle-session'

export class ReplacedTranscripts {
  readonly byFile = observable.map<string, ReplacedTranscript>([], { deep: false })

  constructor() {
    eventBus.on(customEvents.mediaTranscriptUpdated, ({ fileId, transcriptInfo, replaced }) => {
      if (!replaced) return
      const last = {
        transcript: normalizeTranscriptList(replaced.transcriptInfo),
        translates: normalizeTranslateContentsMap(replaced.translates),
      }
      const lists = [...(this.byFile.get(fileId)?.lists ?? []), last]
      const successor = { transcript: normalizeTranscriptList(transcriptInfo), translates: new Map() }
      runInAction(() => this.byFile.set(fileId, { lists, successor }))
    })
  }
}
