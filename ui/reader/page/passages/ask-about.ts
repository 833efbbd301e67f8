import { customEvents, eventBus } from '../../../common/events'

/** Hands a passage to the chat beside the document. Asked twice, an annotation is there once. */
export const askAbout = (passage: { id?: string; text?: string }) =>
  eventBus.emit(customEvents.addContext, { id: passage.id, text: passage.text })
