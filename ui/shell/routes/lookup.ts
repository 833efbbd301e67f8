// The route table with absolute paths, and functions to search it.

import { matchPath } from 'react-router'
import { mergePath } from '../../common/addresses'
import { HOME_PAGE, HOME_PARH } from '../../navigation'
import { type AppRoute, mainRoutes } from './table'

export type FormedRoute = Omit<AppRoute, 'children'> & { absolutePath: string; children?: FormedRoute[] }

export const formedRoutes = traverseRoutes(
  [{ path: '/' }, { path: HOME_PARH, redirect: HOME_PAGE, children: mainRoutes }],
  '',
)

/** The routes of the pages, without the root. The main menu lists some of them. */
export const formedAdminRoutes = traverseRoutes(mainRoutes, HOME_PARH)

export function traverseRoutes(routes: AppRoute[], parentPath: string): FormedRoute[] {
  return routes.map(({ children, ...route }) => {
    const absolutePath = mergePath(parentPath, route.path)
    return { ...route, absolutePath, ...(children && { children: traverseRoutes(children, absolutePath) }) }
  })
}

/** Finds the first route with this address or, if there is none, with the kind of tab that the state names. */
export function findRouteByAbsolutePath<State extends object>(
  path: string,
  state: State & { target?: string } = {} as State,
  routes: FormedRoute[] = formedRoutes,
): (FormedRoute & State) | undefined {
  for (const route of routes) {
    if (isRouteOf(route, path) || (state.target && state.target === route.target))
      return { ...route, ...state }
    const found = route.children && findRouteByAbsolutePath(path, state, route.children)
    if (found) return found
  }
}

const isRouteOf = ({ absolutePath }: FormedRoute, path: string) =>
  absolutePath === path || (absolutePath.includes(':') && matchPath(absolutePath, path) !== null)
