import { Menu } from '@mantine/core'
import { ChevronDown, Languages, PanelRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { IconButton, PageMark } from '../../kit'
import { tabsStore } from '../../navigation'
import { showTranslateWindow } from '../../translation'
import { TabIcon } from '../tabs/tab-icon'
import { showTab } from '../tabs/tab-pages'
import { tabLabel } from '../tabs/titles'
import css from './main-layout.module.css'

interface NavActionsProps {
  /** True while the panel beside the document is hidden. */
  showRightSidebarMenu: boolean
  onToggleRightSidebar(): void
}

/** The buttons at the end of the title bar. */
export function NavActions({ showRightSidebarMenu, onToggleRightSidebar }: NavActionsProps) {
  const t = useText()
  return (
    <div className={css.actions}>
      <OpenTabs />
      <QuickTranslateButton />
      {showRightSidebarMenu && (
        <IconButton label={t('sivu2320', '显示侧面板')} onClick={onToggleRightSidebar}>
          <PanelRight size={18} />
        </IconButton>
      )}
    </div>
  )
}

function QuickTranslateButton() {
  const t = useText()
  const { dataStore } = useStores()
  const open = (control: Element) => {
    const curFile = dataStore.getFileData(tabsStore.activeTab?.fileId) ?? null
    showTranslateWindow(control, { text: '', curFile, translateAnnotation: null })
  }
  // The visible label is short. The accessible name is longer, to differ from the Translate button of a reader.
  return (
    <IconButton
      label={t('sivu321', '翻译')}
      aria-label={t('sivu2694', '快速翻译')}
      onClick={(event) => open(event.currentTarget)}
    >
      <Languages size={16} />
    </IconButton>
  )
}

/** A menu of all tabs with their full names, including those that don't fit into the bar. */
const OpenTabs = observer(() => {
  const t = useText()
  const { tabPages, lastActiveKey } = tabsStore
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <IconButton label={t('sivu2307', '打开的标签页')}>
          <ChevronDown size={20} />
        </IconButton>
      </Menu.Target>
      <Menu.Dropdown className={css.openTabs}>
        {tabPages.map((tab) => (
          <Menu.Item
            key={tab.url}
            leftSection={tab.isMenu ? <PageMark size={16} /> : <TabIcon tab={tab} />}
            aria-current={tab.url === lastActiveKey ? 'page' : undefined}
            onClick={() => showTab(tab)}
          >
            {tabLabel(t, tab)}
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
})
