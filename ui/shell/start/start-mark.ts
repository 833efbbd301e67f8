import { useLayoutEffect } from 'react'

/**
 * The start mark stands in the page itself, so that it is there before any script. It shows for as long as this is
 * mounted, and goes in the same frame in which the first page comes.
 */
export function AppStartupLoading() {
  useLayoutEffect(() => {
    const mark = document.querySelector<HTMLElement>('.app-startup-loading')
    if (!mark) return
    mark.style.display = ''
    return () => {
      mark.style.display = 'none'
    }
  }, [])
  return null
}
