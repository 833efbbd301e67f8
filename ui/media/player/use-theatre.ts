import { useWindowEvent } from '@mantine/hooks'
import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { useIsShown } from '../../navigation'
import type { Playback } from './playback'

/**
 * Lets the player fill the window without moving it in the document, so that playback continues. For components inside
 * `observer`.
 */
export function useTheatre(area: RefObject<HTMLElement | null>, fileId: string, playback: Playback) {
  const { isTheatre } = playback
  const isShown = useIsShown(fileId)

  // The page clips its contents, so only the browser's top layer can cover the whole window.
  useLayoutEffect(() => {
    const element = area.current
    if (!isTheatre || !element) return
    element.popover = 'manual'
    element.showPopover()
    return () => {
      element.hidePopover()
      element.popover = null
    }
  }, [area, isTheatre])

  useEffect(() => {
    if (isTheatre && !isShown) playback.setTheatre(false)
  }, [isTheatre, isShown, playback])

  useWindowEvent('keydown', (event) => {
    if (!isTheatre || event.key !== 'Escape') return
    event.preventDefault()
    playback.setTheatre(false)
  })

  // The browser's own full screen, started by a media key or a menu, would show no subtitles.
  useWindowEvent('fullscreenchange', () => {
    const { fullscreenElement } = document
    if (!fullscreenElement || fullscreenElement !== playback.element) return
    document.exitFullscreen().then(
      () => playback.setTheatre(true),
      (error) => console.warn('Full screen was not left:', error),
    )
  })
}
