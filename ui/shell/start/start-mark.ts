import { useLayoutEffect } from 'react'

/**
 * Shows or hides the start mark. It is part of the HTML page, so that it is visible before any script runs, and is hidden in
 * the same frame in which the first page appears.
 */
export function AppStartupLoading({ isShown }: { isShown: boolean }) {
  useLayoutEffect(() => {
    const mark = document.querySelector<HTMLElement>('.app-startup-loading')
    if (mark) mark.style.display = isShown ? '' : 'none'
  }, [isShown])
  return null
}
