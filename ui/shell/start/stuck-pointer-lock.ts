// A modal layer may lock the page with inline `pointer-events: none` on the body. If the lock outlives its layer, the window
// ignores the pointer. So it is checked, and removed, whenever the user returns to the window.
import { useEffect } from 'react'

/** Layers that are marked as open, and any open element in the container where the kit places popovers and menus. */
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
