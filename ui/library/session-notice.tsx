import { Alert, Button } from '@mantine/core'
import { TriangleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { reasonOf } from '../../base/errors/coded-error'
import { describeError } from '../common/errors/describe-error'
import { useText } from '../common/texts'
import { session as ownSession, type WorkspaceSession } from './session'
import css from './session-notice.module.css'

/** Shown for as long as a list of the workspace could not be loaded or saved. */
export const SessionNotice = observer(({ session = ownSession }: { session?: WorkspaceSession }) => {
  const t = useText()
  const [failed] = session.failed
  if (!failed) return null
  const title = failed.isOpen ? t('sivu243', '保存失败') : t('sivu1087', '加载失败')
  const isLibraryMissing = reasonOf(failed.failure)?.code === 'libraryMissing'
  return (
    <Alert
      className={css.notice}
      color="red"
      icon={<TriangleAlert size={16} />}
      title={isLibraryMissing ? t('sivu2500', '找不到工作空间的文件夹') : title}
    >
      <div className={css.content}>
        <span>{describeError(failed.failure)}</span>
        <Button size="xs" onClick={() => session.reload()}>
          {t('sivu331', '重试')}
        </Button>
      </div>
    </Alert>
  )
})
