/*
 * Draws a plus button whose menu offers two ways to open something: choosing a file through the
 * data store, or a blank link tab from the navigation module. The menu keeps its open state
 * itself, and `Menu.Target` needs a child that accepts a ref, to place the dropdown.
 */
import { Menu } from '@mantine/core'
import { FilePlus, Link, Plus } from 'lucide-react'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { openBlankLinkTab } from '../../navigation'
import css from './page-tabs.module.css'

export function NewTabMenu() {
  const t = useText()
  const { dataStore } = useStores()
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <IconButton label={t('sivu2309', '新建')} className={css.plus}>
          <Plus size={16} />
        </IconButton>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Item leftSection={<FilePlus size={16} />} onClick={() => dataStore.selectFile()}>
          {t('sivu185', '导入文件')}
        </Menu.Item>
        <Menu.Item leftSection={<Link size={16} />} onClick={openBlankLinkTab}>
          {t('sivu186', '打开网页')}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}
