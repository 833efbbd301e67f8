// Provides what every page needs around it to use the kit.
import '@mantine/core/styles.layer.css'
import '@mantine/notifications/styles.layer.css'
import '@fontsource/charis-sil/400.css'
import '@fontsource/charis-sil/400-italic.css'
import '@fontsource/charis-sil/700.css'
import '../../../base/fonts.css'
import './theme.css'
import '../kit.css'
import {
  createTheme,
  type MantineColorSchemeManager,
  MantineProvider,
  mergeThemeOverrides,
} from '@mantine/core'
import { ModalsProvider } from '@mantine/modals'
import { Notifications } from '@mantine/notifications'
import { type KeyboardEvent, type ReactNode, useEffect, useMemo } from 'react'
import { useText } from '../../common/texts'
import { ignoreStrayDoubleClicks } from '../double-click'
import { theme as baseTheme, cssVariablesResolver } from './theme'

/** Marks open layers for code that looks for them, such as `stuck-pointer-lock`. */
const open = { 'data-state': 'open' } as object

/** An open menu has the focus before any of its items has it. Then the kit leads only the arrow keys to them. */
function focusOuterItem({ key, target, currentTarget }: KeyboardEvent<HTMLElement>) {
  if ((key !== 'Home' && key !== 'End') || target instanceof HTMLInputElement) return
  const items = currentTarget.querySelectorAll<HTMLElement>('[data-menu-item]:not([data-disabled])')
  items[key === 'Home' ? 0 : items.length - 1]?.focus()
}

const kitTheme = mergeThemeOverrides(
  baseTheme,
  createTheme({
    components: {
      MenuDropdown: { defaultProps: { onKeyDown: focusOuterItem } },
      ModalContent: { defaultProps: open },
      PopoverDropdown: { defaultProps: open },
      ComboboxDropdown: { defaultProps: open },
      HoverCardDropdown: { defaultProps: open },
    },
  }),
)

/** The settings record keeps the choice. A second copy in the browser would show the old one at the next start. */
const schemeOfThisRun: MantineColorSchemeManager = {
  get: (defaultValue) => defaultValue,
  set() {},
  subscribe() {},
  unsubscribe() {},
  clear() {},
}

export function KitProvider({ children, env }: { children: ReactNode; env?: 'test' }) {
  const t = useText()
  useEffect(() => ignoreStrayDoubleClicks(window), [])
  const theme = useMemo(() => {
    const closeButton = { defaultProps: { 'aria-label': t('sivu1335', '关闭') } }
    const passwordInput = {
      defaultProps: { visibilityToggleButtonProps: { 'aria-label': t('sivu5431', '显示或隐藏密码') } },
    }
    const components = { CloseButton: closeButton, PasswordInput: passwordInput }
    return mergeThemeOverrides(kitTheme, createTheme({ components }))
  }, [t])
  return (
    <MantineProvider
      theme={theme}
      cssVariablesResolver={cssVariablesResolver}
      colorSchemeManager={schemeOfThisRun}
      defaultColorScheme="auto"
      env={env}
    >
      <ModalsProvider>{children}</ModalsProvider>
      {/* Notices are on the left, since chats are typed and sent on the right. Open menus and panels, at 300, cover them. */}
      <Notifications position="bottom-left" containerWidth={360} zIndex={250} />
    </MantineProvider>
  )
}
