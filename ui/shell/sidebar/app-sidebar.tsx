import { ScrollArea } from '@mantine/core'
import { useLocation } from 'react-router'
import { useText } from '../../common/texts'
import { PageMark, SidebarRow } from '../../kit'
import { formedAdminRoutes } from '../routes/lookup'
import { translateTabTitle } from '../tabs/titles'
import css from './app-sidebar.module.css'
import { HelpMenu } from './help-menu'

export function AppSidebar() {
  return (
    <div className={css.sidebar}>
      <div className={css.head}>
        <PageMark />
        <span>Sivu</span>
      </div>
      <ScrollArea className={css.groups} type="auto">
        <NavMain />
      </ScrollArea>
      <div className={css.foot}>
        <HelpMenu />
      </div>
    </div>
  )
}

const menuPages = formedAdminRoutes.filter(({ isMenu, navMain }) => isMenu && navMain)

function NavMain() {
  const t = useText()
  const { pathname } = useLocation()
  return (
    <nav>
      {menuPages.map(({ absolutePath, title, icon: Icon }) => (
        <SidebarRow
          key={absolutePath}
          href={`#${absolutePath}`}
          icon={Icon && <Icon size={16} />}
          label={translateTabTitle(t, title, true)}
          active={pathname === absolutePath}
        />
      ))}
    </nav>
  )
}
