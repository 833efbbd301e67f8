import { useWindowEvent } from '@mantine/hooks'
import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { useIsShown } from '../../navigation'
import type { Playback } from './playback'

/** Lets the player's area fill the window. It stays where it is in the document, so the picture goes on. For observers. */
export function useTheatre(area: RefObject<HTMLElement | null>, fileId: string, playback: Playback) {
  const { isTheatre } = playback
  const isShown = useIsShown(fileId)

  // Only the browser's top layer reaches beyond the page, which cuts off what leaves it.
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

  // The browser's own full screen, as a media key or a menu starts it, would show no subtitles.
  useWindowEvent('fullscreenchange', () => {
    const { fullscreenElement } = document
    if (!fullscreenElement || fullscreenElement !== playback.element) return
    document.exitFullscreen().then(
      () => playback.setTheatre(true),
      (error) => console.warn('Full screen was not left:', error),
    )
  })
}
