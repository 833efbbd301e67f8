// A modal layer may lock the page with inline `pointer-events: none` on the body. A lock that outlives its layer would
// leave the window deaf, so each return to the window looks for one.
import { useEffect } from 'react'

/** Layers that say by themselves that they are open, and anything open where the kit places what floats. */
const OPEN_LAYERS = [
  ...['dialog', 'alertdialog', 'menu', 'listbox'].map((role) => `[role="${role}"][data-state="open"]`),
  '[data-mantine-shared-portal-node] [data-state="open"]',
].join()

export function restoreStuckBodyPointerEvents() {
  const body = globalThis.document?.body
  if (body?.style.pointerEvents !== 'none' || body.querySelector(OPEN_LAYERS)) return
  body.style.removeProperty('pointer-events')
}

export function useStuckPointerLockGuard() {
  useEffect(() => {
    const check = () => requestAnimationFrame(restoreStuckBodyPointerEvents)
    window.addEventListener('focus', check)
    document.addEventListener('visibilitychange', check)
    return () => {
      window.removeEventListener('focus', check)
      document.removeEventListener('visibilitychange', check)
    }
  }, [])
}
