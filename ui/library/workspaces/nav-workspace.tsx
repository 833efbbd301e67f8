/*
 * Shows the current workspace on a button whose menu switches to the others. The list and the
 * current workspace are read from the store, and the observer redraws the sign, the name and the
 * check mark when a switch has changed them. Two more entries open the dialogs for creating and
 * managing workspaces. Both dialogs are rendered beside the menu, not inside it, because the
 * dropdown goes away when an entry is clicked.
 */
import { Menu, UnstyledButton } from '@mantine/core'
import { Check, ChevronsUpDown, Plus, Settings2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { CreateWorkspaceDialog } from './create-workspace-dialog'
import { ManageWorkspacesDialog } from './manage-workspaces-dialog'
import css from './nav-workspace.module.css'
import { useWorkspaceActions } from './workspace-actions'
import { WorkspaceSign } from './workspace-sign'

/** Shows the current workspace, with a menu that switches to others. */
export const NavWorkspace = observer(function NavWorkspace() {
  const t = useText()
  // There may be no current workspace. The button then shows a fixed name, and the sign gets no
  // icon.
  const { spaceList, curWorkspace } = useStores().workspaceStore
  // A click on the current workspace comes here too. `switchTo` then checks the folder and ends
  // without opening anything again.
  const { switchTo } = useWorkspaceActions()
  // One state for both dialogs, so that at most one is open. Undefined closes them.
  const [dialog, setDialog] = useState<'create' | 'manage'>()
  const closeDialog = () => setDialog(undefined)
  return (
    <>
      <Menu position="bottom-start" width={260}>
        <Menu.Target>
          <UnstyledButton className={css.switcher} title={curWorkspace?.name}>
            <WorkspaceSign icon={curWorkspace?.icon} />
            <span className={css.name}>{curWorkspace?.name || 'SIVU AI'}</span>
            <ChevronsUpDown size={14} />
          </UnstyledButton>
        </Menu.Target>
        <Menu.Dropdown>
          <Menu.Label>{t('sivu198', '工作空间')}</Menu.Label>
          <div className={css.workspaces}>
            {spaceList.map((workspace) => {
              const isCurrent = workspace.path === curWorkspace?.path
              return (
                <Menu.Item
                  key={workspace.workspaceId}
                  className={css.workspace}
                  leftSection={<WorkspaceSign icon={workspace.icon} />}
                  rightSection={isCurrent && <Check size={16} />}
                  aria-current={isCurrent}
                  title={workspace.name}
                  onClick={() => switchTo(workspace)}
                >
                  {workspace.name}
                </Menu.Item>
              )
            })}
          </div>
          <Menu.Divider />
          <Menu.Item leftSection={<Plus size={16} />} onClick={() => setDialog('create')}>
            {t('sivu199', '创建工作空间')}
          </Menu.Item>
          <Menu.Item leftSection={<Settings2 size={16} />} onClick={() => setDialog('manage')}>
            {t('sivu200', '管理')}
          </Menu.Item>
        </Menu.Dropdown>
      </Menu>
      <CreateWorkspaceDialog opened={dialog === 'create'} onClose={closeDialog} />
      <ManageWorkspacesDialog opened={dialog === 'manage'} onClose={closeDialog} />
    </>
  )
})
