import type { PagePictures, PicturesHost } from '../view'
import { AnnotationPictures } from './annotation-pictures'
import { drawPage } from './draw-page'
import { drawLinkPreview } from './link-preview'
import { pack } from './pack'
import { Thumbnails } from './thumbnails'

/** Some scans state their size in pixels; enlarged, they would exceed what a canvas can hold. */
const MAX_PAGE_WIDTH_PX = 4000

/** Small pictures of the document's pages, drawn while the engine has nothing better to do. */
export function createPictures(host: PicturesHost): PagePictures {
  const thumbnails = new Thumbnails(host)
  const annotationPictures = new AnnotationPictures(host)
  return {
    start() {
      thumbnails.start()
      annotationPictures.start()
    },
    renderThumbnails: (pageIndexes) => thumbnails.render(pageIndexes),
    annotationsChanged(pageIndexes) {
      thumbnails.renew(pageIndexes)
      annotationPictures.start()
    },
    renderLinkPreview: (position) => drawLinkPreview(host, position),
    async renderPage(pageIndex, scale) {
      const picture = await drawPage(host, pageIndex, (width) => Math.min(scale, MAX_PAGE_WIDTH_PX / width))
      return picture ? pack(picture.canvas) : ''
    },
    dispose() {
      thumbnails.dispose()
      annotationPictures.dispose()
    },
  }
}
