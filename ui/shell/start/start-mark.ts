import { useLayoutEffect } from 'react'

/**
 * The start mark stands in the page itself, so that it is there before any script. It goes in the same frame in which the
 * first page comes.
 */
export function AppStartupLoading({ isShown }: { isShown: boolean }) {
  useLayoutEffect(() => {
    const mark = document.querySelector<HTMLElement>('.app-startup-loading')
    if (mark) mark.style.display = isShown ? '' : 'none'
  }, [isShown])
  return null
}
