import type { PageOverlay } from '../../../../../base/pdf/types'
import type { Layer } from '../layer'
import type { OverlayPopup } from '../types'
import { PopupDelayer } from './popup-delayer'

/** Handles links under the pointer: their mark, their tooltip, and the popup that previews their target. */
export class Hover {
  readonly #delayer = new PopupDelayer({ open: false })
  /** The link whose popup the user has closed. Otherwise the slightest move on it would open the popup again. */
  #closedByUser: PageOverlay | undefined

  constructor(private readonly layer: Layer) {}

  dispose() {
    this.#delayer.destroy()
  }

  setOpen(isOpen: boolean) {
    this.#delayer.setOpen(isOpen)
  }

  /** Keeps the popup closed until the pointer has left the link. */
  keepClosed(overlay: PageOverlay) {
    this.#closedByUser = overlay
  }

  set(overlay: PageOverlay | undefined) {
    if (overlay !== this.#closedByUser) this.#closedByUser = undefined
    if (this.layer.hover !== overlay?.position) {
      this.layer.hover = overlay?.position
      this.layer.render()
      this.#setTooltip(overlay)
    }
    if (!overlay || overlay.type === 'external-link') return this.close()
    if (overlay === this.layer.selectedOverlay || overlay === this.#closedByUser) return
    this.#delayer.open(overlay, () => this.open(overlay))
  }

  close() {
    this.#delayer.close(() => this.layer.closeOverlayPopup())
  }

  /** Cancels a popup that is about to open. */
  stop() {
    this.#delayer.setOpen(false)
    this.#delayer.close(() => {})
  }

  async open(overlay: PageOverlay) {
    const { layer } = this
    layer.selectedOverlay = overlay
    const { pageIndex, rects } = overlay.position
    const preview =
      overlay.type === 'internal-link'
        ? await layer.host.renderLinkPreview(overlay.destinationPosition)
        : undefined
    const rect = rects[0] && layer.places.clientRect(rects[0], pageIndex)
    const isLeft = layer.selectedOverlay !== overlay
    if (isLeft || !rect || (overlay.type === 'internal-link' && !preview)) return
    layer.host.options.onSetOverlayPopup({ ...overlay, rect, ...preview } as OverlayPopup)
  }

  follow(overlay: PageOverlay) {
    const { host } = this.layer
    this.layer.closeOverlayPopup()
    if (overlay.type === 'internal-link') host.navigate({ position: overlay.destinationPosition })
    if (overlay.type === 'external-link') host.options.onOpenLink(overlay.url)
    const reference = overlay.type === 'citation' && overlay.references[0]
    if (reference) host.navigate({ position: reference.position })
  }

  #setTooltip(overlay: PageOverlay | undefined) {
    for (const [pageIndex, { div }] of this.layer.host.pageViews) {
      const isHere = overlay?.type === 'external-link' && overlay.position.pageIndex === pageIndex
      const title = isHere ? overlay.url : ''
      if (div.title !== title) div.title = title
    }
  }
}
