import { host } from '../../common/host'
import { type Stores, useStores } from '../../common/inject'
import { SpeechStore } from '../speech-store'
import { restoreAndKeepDraft } from '../stored-draft'

let speechStore: SpeechStore | undefined

/** Returns the window's only speech store, which is created when the page is first shown. */
export const useSpeechStore = (): SpeechStore => openSpeechStore(useStores())

function openSpeechStore(stores: Stores): SpeechStore {
  if (!speechStore) {
    speechStore = new SpeechStore(host, stores)
    restoreAndKeepDraft(speechStore)
  }
  return speechStore
}
