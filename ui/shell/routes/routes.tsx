/*
 * Turns the formed routes into React Router's route objects, nested like the entries. On
 * rendering, each entry's element compares the current address with its own, then redirects, shows
 * the main layout, shows its page or passes through to its children.
 */
import { Navigate, Outlet, type RouteObject, useLocation, useRoutes } from 'react-router'
import { Page } from '../../kit'
import { HOME_PAGE, HOME_PARH } from '../../navigation'
import { MainLayout } from '../layout/main-layout'
import { type FormedRoute, formedRoutes } from './lookup'

const routes: RouteObject[] = [
  ...createRoutes(formedRoutes),
  // Without this route, an unknown address would leave the whole window blank.
  { path: '*', element: <Navigate to={HOME_PAGE} replace /> },
]

export const AppRoutes = () => useRoutes(routes)

export function createRoutes(entries: FormedRoute[]): RouteObject[] {
  return entries.map((entry) => ({
    path: entry.absolutePath,
    element: <RouteElement {...entry} />,
    children: entry.children && [
      ...createRoutes(entry.children),
      { path: `${entry.absolutePath}/*`, element: <Navigate to={HOME_PAGE} replace /> },
    ],
  }))
}

function RouteElement({ absolutePath, redirect, component }: FormedRoute) {
  const { pathname, search } = useLocation()
  if (pathname === '/') return <Navigate to={HOME_PARH} replace />
  // Applies at the exact address only, since this element also renders around its children's
  // pages. The query survives: /sivu?x=1 leads to /sivu/home?x=1.
  if (redirect && pathname === absolutePath) return <Navigate to={redirect + search} replace />
  if (absolutePath === HOME_PARH) return <MainLayout />
  return component ? <Page code={component} /> : <Outlet />
}
