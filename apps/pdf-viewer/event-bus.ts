import type { EventBus } from 'pdfjs-dist/web/pdf_viewer.mjs'
import type { ViewerEventBus, ViewerEvents } from '../../base/pdf/viewer-page'

/** Handles abort signals itself, because the engine's event bus ignores those that were created in another window. */
export class SharedEventBus implements ViewerEventBus {
  constructor(private readonly engineBus: EventBus) {}

  on<Name extends keyof ViewerEvents>(
    name: Name,
    listener: (event: ViewerEvents[Name]) => void,
    { signal }: { signal?: AbortSignal } = {},
  ) {
    if (signal?.aborted) return
    this.engineBus.on(name, listener)
    signal?.addEventListener('abort', () => this.engineBus.off(name, listener), { once: true })
  }

  dispatch<Name extends keyof ViewerEvents>(name: Name, event: ViewerEvents[Name]) {
    this.engineBus.dispatch(name, event)
  }
}
