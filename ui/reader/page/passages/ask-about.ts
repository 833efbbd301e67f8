import { customEvents, eventBus } from '../../../common/events'

/** Adds a passage to the chat beside the document. The chat lists an annotation only once. */
export const askAbout = (passage: { id?: string; text?: string }) =>
  eventBus.emit(customEvents.addContext, { id: passage.id, text: passage.text })
