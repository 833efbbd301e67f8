// Turns off what the pointer does in a browser but not in an application.
import { useEffect } from 'react'

/** The browser's menu would offer to save and print the window. It stays for fields and selected text, where it is useful. */
function refuseMenu(event: MouseEvent) {
  const target = event.target as Element
  const selection = getSelection()
  const isSelected = selection?.isCollapsed === false && selection.getRangeAt(0).intersectsNode(target)
  if (!isSelected && !target.closest('input, textarea, [contenteditable]')) event.preventDefault()
}

/** Prevents the browser's zoom, which would stay without a visible way to undo it. */
function refuseZoom(event: WheelEvent) {
  if (event.ctrlKey) event.preventDefault()
}

/** Listens to the wheel only while Ctrl is held, since scrolling waits for listeners that can prevent it. */
function watchForZoom({ ctrlKey }: KeyboardEvent) {
  if (ctrlKey) window.addEventListener('wheel', refuseZoom, { passive: false })
  else window.removeEventListener('wheel', refuseZoom)
}

export function useNoBrowserGestures() {
  useEffect(() => {
    window.addEventListener('contextmenu', refuseMenu)
    window.addEventListener('keydown', watchForZoom)
    window.addEventListener('keyup', watchForZoom)
    return () => {
      window.removeEventListener('contextmenu', refuseMenu)
      window.removeEventListener('keydown', watchForZoom)
      window.removeEventListener('keyup', watchForZoom)
      window.removeEventListener('wheel', refuseZoom)
    }
  }, [])
}
