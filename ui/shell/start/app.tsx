import { Button, EmptyState } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useLayoutEffect } from 'react'
import { HashRouter, useNavigate } from 'react-router'
import { StoresProvider } from '../../common/inject'
import { setNavigate } from '../../common/navigate'
import { useText } from '../../common/texts'
import { stores } from '../../stores'
import { AppRoutes } from '../routes/routes'
import { AppStartupLoading } from './start-mark'
import { useStartUp } from './start-up'
import { useStrayDropGuard } from './stray-drops'
import { useStuckPointerLockGuard } from './stuck-pointer-lock'
import { useThemeOf } from './theme-sync'

export const App = observer(() => {
  const { phase, error, retry } = useStartUp(stores)
  useThemeOf(stores.settingStore.settings.themeSource)
  useStuckPointerLockGuard()
  useStrayDropGuard()
  return (
    <HashRouter>
      <StoresProvider value={stores}>
        {phase === 'loading' && <AppStartupLoading />}
        {phase === 'failed' && <StartFailure error={error} onRetry={retry} />}
        {phase === 'ready' && (
          <FunctionRegistry>
            <AppRoutes />
          </FunctionRegistry>
        )}
      </StoresProvider>
    </HashRouter>
  )
})

/** Lends the router's navigation to code outside components. */
function FunctionRegistry({ children }: { children: ReactNode }) {
  const navigate = useNavigate()
  useLayoutEffect(() => setNavigate(navigate), [navigate])
  return children
}

function StartFailure({ error, onRetry }: { error?: Error; onRetry(): void }) {
  const t = useText()
  return (
    <EmptyState
      h="100%"
      style={{ justifyContent: 'center' }}
      icon={<CircleAlert size={32} />}
      title={t('sivu1087', '加载失败')}
      description={error?.message}
    >
      <EmptyState.Actions>
        <Button variant="filled" onClick={onRetry}>
          {t('sivu331', '重试')}
        </Button>
      </EmptyState.Actions>
    </EmptyState>
  )
}
