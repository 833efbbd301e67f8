import { Alert, Button } from '@mantine/core'
import { TriangleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { missingLibraryTexts } from '../common/missing-library-texts'
import { useText } from '../common/texts'
import { session as ownSession, type WorkspaceSession } from './session'
import css from './session-notice.module.css'

/** Stays in sight for as long as something of the workspace could not be loaded or saved. */
export const SessionNotice = observer(({ session = ownSession }: { session?: WorkspaceSession }) => {
  const t = useText()
  const [failed] = session.failed
  if (!failed) return null
  const missingLibrary = missingLibraryTexts(t, failed.failure)
  const title = failed.isOpen ? t('sivu243', '保存失败') : t('sivu1087', '加载失败')
  return (
    <Alert
      className={css.notice}
      color="red"
      icon={<TriangleAlert size={16} />}
      title={missingLibrary?.title ?? title}
    >
      <div className={css.content}>
        <span>{missingLibrary?.description ?? failed.failure?.message}</span>
        <Button size="xs" onClick={() => session.reload()}>
          {t('sivu331', '重试')}
        </Button>
      </div>
    </Alert>
  )
})
