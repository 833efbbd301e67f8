import { host } from '../../common/host'
import { type Stores, useStores } from '../../common/inject'
import { SpeechStore } from '../speech-store'

let speechStore: SpeechStore | undefined

/** One for the window, made when the page is first shown. */
export const useSpeechStore = (): SpeechStore => openSpeechStore(useStores())

function openSpeechStore(stores: Stores): SpeechStore {
  speechStore ??= new SpeechStore(host, stores)
  return speechStore
}
