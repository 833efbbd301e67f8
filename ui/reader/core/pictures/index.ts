import type { PagePictures, PicturesHost } from '../view'
import { AnnotationPictures } from './annotation-pictures'
import { drawPage } from './draw-page'
import { drawLinkPreview } from './link-preview'
import { Thumbnails } from './thumbnails'
import { toPngUrl } from './to-png-url'

/** Some scans give their size in pixels instead of points. Enlarged, they would exceed the maximum size of a canvas. */
const MAX_PAGE_WIDTH_PX = 4000

/** Draws pictures of pages: thumbnails, link previews and the pictures of annotations. */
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
      return picture ? toPngUrl(picture.canvas) : ''
    },
    dispose() {
      thumbnails.dispose()
      annotationPictures.dispose()
    },
  }
}
