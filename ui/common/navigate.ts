// Changes the page from anywhere: stores, readers, links from outside.
import type { NavigateFunction, NavigateOptions } from 'react-router'

let slot: NavigateFunction | undefined
let isPage = (_path: string) => true

/** The router passes its own function once it has mounted, and a check for the paths that it knows. */
export function setNavigate(navigateFunction: NavigateFunction, knows = isPage) {
  slot = navigateFunction
  isPage = knows
}

/** Whether the window has a page at this path. Not every kind of document has a reader. */
export const hasPage = (path: string) => isPage(path)

/** `path` is absolute, such as "/sivu/home". */
export function navigate(path: string, options?: Pick<NavigateOptions, 'state' | 'replace'>) {
  if (!slot) throw new Error(`There is no page yet that could change to ${path}`)
  void slot(path, options)
}
