/*
 * Loads a plugin's screen by the plugin's id and draws it with the given props. A failed load is
 * kept in state and an error while drawing is caught by the boundary, and both end in the same
 * alert. Until the load settles, a delayed status text is shown.
 */
import { Alert, Text } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import { Component, type ReactNode, useEffect, useState } from 'react'
import { messageOf } from '../../../base/values'
import { useText } from '../../common/texts'
import { Delayed } from '../../kit'
import { loadScreen, type PluginScreen } from './load-screen'
import css from './screen.module.css'
import type { PluginComponentProps } from './screen-props'

interface DynamicPluginComponentProps {
  pluginId: string
  screenProps: PluginComponentProps
}

/** Loads and draws a plugin's screen. Errors in it don't affect the settings around it. */
export function DynamicPluginComponent({ pluginId, screenProps }: DynamicPluginComponentProps) {
  const t = useText()
  // Undefined means still loading. The component is wrapped in a record because React would call a
  // bare function passed to the setter as an updater.
  const [loaded, setLoaded] = useState<{ Screen: PluginScreen } | { failure: unknown }>()
  useEffect(() => {
    loadScreen(pluginId).then(
      (Screen) => setLoaded({ Screen }),
      (error) => {
        console.error('Failed to load component:', error)
        setLoaded({ failure: error })
      },
    )
  }, [pluginId])

  if (!loaded) {
    return (
      <Delayed>
        <Text size="sm" c="dimmed" role="status">
          {t('sivu2430', '正在加载组件...')}
        </Text>
      </Delayed>
    )
  }
  // Tests for the key and not its value, so a rejection without a reason is a failure too.
  if ('failure' in loaded) return <ScreenFailure reason={loaded.failure} />
  return (
    <ScreenBoundary>
      <div className={css.screen}>
        <loaded.Screen {...screenProps} />
      </div>
    </ScreenBoundary>
  )
}

/**
 * React offers error boundaries only as classes. This one catches errors thrown while its children
 * render, not those in event handlers or in later asynchronous work.
 */
class ScreenBoundary extends Component<{ children: ReactNode }, { failure?: { reason: unknown } }> {
  override state: { failure?: { reason: unknown } } = {}

  /**
   * The wrapping record keeps `failure` truthy even if the plugin throws undefined or null.
   */
  static getDerivedStateFromError = (reason: unknown) => ({ failure: { reason } })

  override render() {
    const { failure } = this.state
    return failure ? <ScreenFailure reason={failure.reason} /> : this.props.children
  }
}

/** Shows the original message of the plugin's code, which the plugin's author needs. */
function ScreenFailure({ reason }: { reason: unknown }) {
  const t = useText()
  return (
    <Alert color="red" icon={<CircleAlert size={20} />} title={t('sivu2194', '加载插件失败')}>
      {t('sivu2195', '插件加载失败，请检查插件是否正常安装。')}
      <Text size="sm" c="dimmed" mt={4}>
        {messageOf(reason)}
      </Text>
    </Alert>
  )
}
