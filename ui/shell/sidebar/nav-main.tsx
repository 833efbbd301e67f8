/*
 * Lists the main pages and the settings entry in the sidebar. The pages are picked from the formed
 * routes once, when the module loads, while the task count and the address are read at each
 * rendering. Choosing a page navigates to it; choosing the settings emits an event and leaves the
 * address alone.
 */
import { Settings } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useLocation } from 'react-router'
import { customEvents, eventBus } from '../../common/events'
import { useStores } from '../../common/inject'
import { navigate } from '../../common/navigate'
import { useText } from '../../common/texts'
import { SidebarRow } from '../../kit'
import { SettingsDialog } from '../../settings'
import { formedAdminRoutes } from '../routes/lookup'
import { translateTabTitle } from '../tabs/titles'

/** The pages of the main menu. The wiki is added by its address: it has a tab of its own and is no menu page. */
const menuPages = formedAdminRoutes.filter(
  ({ isMenu, navMain, absolutePath }) => (isMenu && navMain) || absolutePath === '/sivu/wiki',
)

const MAX_BADGE_COUNT = 99

export const NavMain = observer(function NavMain() {
  const t = useText()
  // The query counts when the active row is found: at /sivu/home?x=1 the home row is not marked.
  const { pathname, search } = useLocation()
  const { activeTaskCount } = useStores().pluginStore
  // 99 is shown as it is and 100 as '99+'. Zero becomes undefined, so no badge is passed.
  const taskBadge = activeTaskCount > MAX_BADGE_COUNT ? `${MAX_BADGE_COUNT}+` : activeTaskCount || undefined
  return (
    <nav>
      {menuPages.map(({ absolutePath, title, icon: Icon, target }) => (
        <SidebarRow
          key={absolutePath}
          role="link"
          onClick={() => navigate(absolutePath)}
          icon={Icon && <Icon size={16} />}
          label={translateTabTitle(t, title, true)}
          badge={target === 'batchTasks' ? taskBadge : undefined}
          active={pathname + search === absolutePath}
        />
      ))}
      <SidebarRow
        icon={<Settings size={16} />}
        label={t('sivu191', '设置')}
        aria-haspopup="dialog"
        onClick={() => eventBus.emit(customEvents.showSetting, { tab: 'common' })}
      />
      <SettingsDialog />
    </nav>
  )
})
