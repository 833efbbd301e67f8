/*
 * Runs two host requests, a connection test and a new lookup of the system's proxy, through one
 * shared runner. Its state covers both buttons: they are disabled while either request runs, and a
 * failure of either one marks the test button until the next run begins.
 */
import { Button, Loader } from '@mantine/core'
import { CircleAlert, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import { IconButton, toast } from '../../kit'
import css from './http-proxy.module.css'

/** Measures a request through the chosen proxy, and reads the system's proxy settings again. */
export function ProxyTools({ canRefresh }: { canRefresh: boolean }) {
  const t = useText()
  // Zero means that there is no measurement, and nothing is shown for it.
  const [latency, setLatency] = useState(0) // In milliseconds.
  const [state, setState] = useState<'idle' | 'busy' | 'failed'>('idle')
  const isBusy = state === 'busy'

  const run = async (work: () => Promise<void>, onFailure?: (error: Error) => void) => {
    // This also removes the failure mark of the previous run.
    setState('busy')
    try {
      await work()
      setState('idle')
    } catch (error) {
      console.error('The proxy does not work:', error)
      setState('failed')
      onFailure?.(error as Error)
    }
  }
  const test = () =>
    run(
      async () => {
        // The old time is dropped first, so a failed test does not show it beside the warning
        // icon.
        setLatency(0)
        setLatency(await host.setting.testProxy())
      },
      (error) => toast.error(t('sivu2590', '连接测试失败'), error),
    )
  const refresh = () =>
    run(
      async () => {
        // An empty answer means that the system has no proxy. That still counts as success and
        // only changes the toast.
        const proxy = await host.setting.refreshProxy()
        toast({ title: proxy ? t('sivu898', '代理已刷新') : t('sivu900', '系统未配置代理') })
      },
      (error) => toast.error(t('sivu899', '代理刷新失败'), error),
    )

  const hasFailed = state === 'failed'
  return (
    <div className={css.tools}>
      <Button
        variant={hasFailed ? 'light' : 'default'}
        color={hasFailed ? 'red' : undefined}
        leftSection={hasFailed && <CircleAlert size={16} />}
        disabled={isBusy}
        onClick={test}
      >
        {t('sivu905', '测试连接')} {isBusy ? <Loader size={16} ml={8} /> : latency > 0 && `${latency}ms`}
      </Button>
      {canRefresh && (
        <IconButton size="lg" label={t('sivu2319', '刷新系统代理')} disabled={isBusy} onClick={refresh}>
          <RefreshCw size={16} className={isBusy ? css.turning : undefined} />
        </IconButton>
      )}
    </div>
  )
}
