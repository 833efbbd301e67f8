import { Alert, Text } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import { Component, type ReactNode, useEffect, useState } from 'react'
import { useText } from '../../common/texts'
import { AfterAMoment } from '../../kit'
import { loadScreen, type PluginScreen } from './load-screen'
import css from './screen.module.css'
import type { PluginComponentProps } from './screen-props'

interface DynamicPluginComponentProps {
  pluginId: string
  screenProps: PluginComponentProps
}

/** Loads a plugin's screen and draws it. Whatever fails in it, the settings around it go on working. */
export function DynamicPluginComponent({ pluginId, screenProps }: DynamicPluginComponentProps) {
  const t = useText()
  const [loaded, setLoaded] = useState<{ Screen: PluginScreen } | 'failed'>()
  useEffect(() => {
    loadScreen(pluginId).then(
      (Screen) => setLoaded({ Screen }),
      (error) => {
        console.error('Failed to load component:', error)
        setLoaded('failed')
      },
    )
  }, [pluginId])

  if (loaded === 'failed') return <ScreenFailure />
  if (!loaded) {
    return (
      <AfterAMoment>
        <Text size="sm" c="dimmed" role="status">
          {t('sivu2430', '正在加载组件...')}
        </Text>
      </AfterAMoment>
    )
  }
  return (
    <ScreenBoundary>
      <div className={css.screen}>
        <loaded.Screen {...screenProps} />
      </div>
    </ScreenBoundary>
  )
}

class ScreenBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError = () => ({ hasFailed: true })

  override render() {
    return this.state.hasFailed ? <ScreenFailure /> : this.props.children
  }
}

function ScreenFailure() {
  const t = useText()
  return (
    <Alert color="red" icon={<CircleAlert size={20} />} title={t('sivu2194', '加载插件失败')}>
      {t('sivu2195', '插件加载失败，请检查插件是否正常安装。')}
    </Alert>
  )
}
