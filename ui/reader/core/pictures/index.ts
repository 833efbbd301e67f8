import type { PagePictures, PicturesHost } from '../view'
import { AnnotationPictures } from './annotation-pictures'
import { drawLinkPreview } from './link-preview'
import { Thumbnails } from './thumbnails'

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
    dispose() {
      thumbnails.dispose()
      annotationPictures.dispose()
    },
  }
}
