/*
 * Builds the root of the window. The phase from `useStartUp` decides whether the start mark, a
 * failure with a retry or the routes are visible, while the router and the stores surround all
 * three. `NavigationProvider` is mounted in every phase, so navigation is registered even while
 * the stores still load.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect } from 'react'
import { HashRouter, useNavigate } from 'react-router'
import { refuseBrowserKeys } from '../../common/browser-keys'
import { StoresProvider } from '../../common/inject'
import { setNavigate } from '../../common/navigate'
import { LoadFailure, PageBoundary } from '../../kit'
import { stores } from '../../stores'
import { findRouteByAbsolutePath } from '../routes/lookup'
import { AppRoutes } from '../routes/routes'
import { useNoBrowserGestures } from './browser-gestures'
import { AppStartupLoading } from './start-mark'
import { useStartUp } from './start-up'
import { useStuckPointerLockGuard } from './stuck-pointer-lock'
import { useThemeOf } from './theme-sync'
import { useUnhandledFailures } from './unhandled-failures'

export const App = observer(() => {
  const { phase, error, retry } = useStartUp(stores)
  // Read while rendering, so that the observer can notice a change. While the value is undefined,
  // the color scheme stays as it is.
  useThemeOf(stores.settingStore.settings.themeSource)
  useStuckPointerLockGuard()
  useUnhandledFailures()
  useEffect(() => refuseBrowserKeys(window), [])
  useNoBrowserGestures()
  return (
    // With transitions, the tabs would change before the page does.
    <HashRouter useTransitions={false}>
      <StoresProvider value={stores}>
        <NavigationProvider />
        <AppStartupLoading isShown={phase === 'loading'} />
        {phase === 'failed' && <LoadFailure error={error} onRetry={retry} />}
        {phase === 'ready' && (
          <PageBoundary>
            <AppRoutes />
          </PageBoundary>
        )}
      </StoresProvider>
    </HashRouter>
  )
})

/** Makes the router's navigation available to code outside components. */
function NavigationProvider() {
  const navigate = useNavigate()
  // A layout effect runs before the passive effect in which `useStartUp` begins to load, so the
  // function is in place by then. The second argument tells callers whether a path has a route.
  useLayoutEffect(() => setNavigate(navigate, (path) => Boolean(findRouteByAbsolutePath(path))), [navigate])
  return null
}
