import { Alert, Button } from '@mantine/core'
import { TriangleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { missingLibraryOf } from '../../base/missing-library'
import { useText } from '../common/texts'
import { session as ownSession, type WorkspaceSession } from './session'
import css from './session-notice.module.css'

/** Stays in sight for as long as something of the workspace could not be loaded or saved. */
export const SessionNotice = observer(({ session = ownSession }: { session?: WorkspaceSession }) => {
  const t = useText()
  const [failed] = session.failed
  if (!failed) return null
  const missingLibrary = missingLibraryOf(failed.failure)
  const title = failed.isOpen ? t('sivu243', '保存失败') : t('sivu1087', '加载失败')
  return (
    <Alert
      className={css.notice}
      color="red"
      icon={<TriangleAlert size={16} />}
      title={missingLibrary ? t('sivu2500', '找不到工作空间的文件夹') : title}
    >
      <div className={css.content}>
        <span>
          {missingLibrary
            ? t('sivu2501', '“{{path}}”不存在。请连接它所在的磁盘或将文件夹放回原处，然后重试。', {
                path: missingLibrary,
              })
            : failed.failure?.message}
        </span>
        <Button size="xs" onClick={() => session.reload()}>
          {t('sivu331', '重试')}
        </Button>
      </div>
    </Alert>
  )
})
