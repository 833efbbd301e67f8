// Changes the page from anywhere: stores, readers, links from outside.
import type { NavigateFunction, NavigateOptions } from 'react-router'

let slot: NavigateFunction | undefined

/** The router hands its own function in when it has mounted. */
export function setNavigate(navigateFunction: NavigateFunction) {
  slot = navigateFunction
}

/** `path` is absolute, such as "/sivu/home". */
export function navigate(path: string, options?: Pick<NavigateOptions, 'state' | 'replace'>) {
  if (!slot) throw new Error(`There is no page yet that could change to ${path}`)
  void slot(path, options)
}
