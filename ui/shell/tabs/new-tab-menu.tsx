import { Menu } from '@mantine/core'
import { FilePlus, Link, Plus } from 'lucide-react'
import { useStores } from '../../common/inject'
import { navigate } from '../../common/navigate'
import { useText } from '../../common/texts'
import { IconButton } from '../../kit'
import { findRouteByAbsolutePath } from '../routes/lookup'
import css from './page-tabs.module.css'

const BLANK_PAGE = '/sivu/link-reader/blank'
const blankPageTab = { target: 'link-reader', title: 'blank', fileId: 'blank', classify: 'link' }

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
        {findRouteByAbsolutePath(BLANK_PAGE) && (
          <Menu.Item
            leftSection={<Link size={16} />}
            onClick={() => navigate(BLANK_PAGE, { state: blankPageTab })}
          >
            {t('sivu186', '打开网页')}
          </Menu.Item>
        )}
      </Menu.Dropdown>
    </Menu>
  )
}
