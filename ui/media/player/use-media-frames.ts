import { useEffect, useEffectEvent } from 'react'

const EVENTS = ['play', 'pause', 'ended', 'seeked', 'timeupdate', 'loadedmetadata']

/** Calls `onFrame` whenever the element's time may have changed: on each frame of the screen during playback. */
export function useMediaFrames(element: HTMLMediaElement | null, onFrame: () => void) {
  const latest = useEffectEvent(onFrame)
  useEffect(() => {
    if (!element) return
    const listening = new AbortController()
    let frame = 0
    const update = () => {
      cancelAnimationFrame(frame)
      latest()
      if (!element.paused && !element.ended) frame = requestAnimationFrame(update)
    }
    for (const name of EVENTS) element.addEventListener(name, update, { signal: listening.signal })
    update()
    return () => {
      listening.abort()
      cancelAnimationFrame(frame)
    }
  }, [element])
}
