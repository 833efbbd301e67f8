import { buildMediaSubtitleRenderProps } from '../../base/subtitles/render-props'
import type { MediaSubtitleRenderProps } from '../../base/subtitles/types'
import type { MediaExportPayload } from '../../bridge/media-export'

/** Adds the fields that the page has left out. */
export const prepareExportRenderProps = (payload: MediaExportPayload): MediaSubtitleRenderProps =>
  buildMediaSubtitleRenderProps({
    sourceFileName: '',
    durationInSeconds: 0,
    width: 0,
    height: 0,
    transcriptItems: [],
    ...payload,
  })
