import { type Ref, useCallback } from 'react'
import { isVideoMediaFile } from '../../../base/subtitles/media-files'
import { host } from '../../common/host'
import { useStores } from '../../common/inject'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import type { Playback } from './playback'

/**
 * Returns the props of the element that plays the recording. The element also reports its length and size to the
 * session.
 */
export function useMediaElement<Element extends HTMLMediaElement>(
  session: MediaSubtitleSession,
  playback: Playback,
) {
  const { workspaceStore } = useStores()
  const { file } = session
  const address = host.getFileAddress(workspaceStore.getFullPath(file.workspaceId ?? '', file.path))
  const ref: Ref<Element> = useCallback(
    (element: Element) => playback.attach(element, address),
    [playback, address],
  )
  const readMedia = async () => {
    await playback.findStart(() => host.file.getMediaStart(file))
    const { element, duration } = playback
    if (!element) return
    session.updateMedia({ durationInSeconds: duration || session.renderProps.durationInSeconds })
    if (!(element instanceof HTMLVideoElement) || !isVideoMediaFile(file)) return
    const { videoWidth: width, videoHeight: height } = element
    // The browser plays the sound of a video whose picture it cannot decode, and reports no error.
    if (width && height) session.updateMedia({ width, height })
    else playback.fail('picture')
  }
  const fail = async () => playback.fail((await host.file.fileExist(file)) ? 'format' : 'missing')
  return {
    ref,
    preload: 'metadata',
    onLoadedMetadata: () => void readMedia(),
    onError: () => void fail(),
  } as const
}
