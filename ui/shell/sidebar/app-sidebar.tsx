/*
 * Stacks the parts of the sidebar, of which only the favourites and the folders with the
 * subscriptions lie in the scroll area. The current workspace is the only state read here; as an
 * observer, the component renders again when it changes.
 */
import { ScrollArea } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { NavWorkspace } from '../../library'
import css from './app-sidebar.module.css'
import { HelpMenu } from './help-menu'
import { NavFavorites } from './nav-favorites'
import { NavFolders } from './nav-folders'
import { NavMain } from './nav-main'
import { NavRSSSubscriptions } from './nav-rss-subscriptions'

export const AppSidebar = observer(function AppSidebar() {
  // May be undefined. The key below is then undefined too, and the groups mount anew once a
  // workspace is set.
  const { curWorkspace } = useStores().workspaceStore
  return (
    <div className={css.sidebar}>
      <div className={css.head}>
        <NavWorkspace />
      </div>
      <div className={css.menu}>
        <NavMain />
      </div>
      {/* A change of the workspace resets the groups, since unfolded folders belong to one workspace. */}
      <ScrollArea
        key={curWorkspace?.workspaceId}
        className={css.groups}
        classNames={{ content: css.content }}
        type="auto"
      >
        <NavFavorites />
        <NavFolders>
          <NavRSSSubscriptions />
        </NavFolders>
      </ScrollArea>
      <div className={css.foot}>
        <HelpMenu />
      </div>
    </div>
  )
})
