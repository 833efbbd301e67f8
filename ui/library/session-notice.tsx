/*
 * Describes the first failed list of the session and offers to load or save it again. As an
 * observer it follows `session.failed`, so the notice goes away once that is empty. A damaged list
 * gets a second button, which has the host repair the lists.
 */
import { Alert, Button } from '@mantine/core'
import { TriangleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { reasonOf } from '../../base/errors/coded-error'
import { describeError } from '../common/errors/describe-error'
import { host } from '../common/host'
import { useText } from '../common/texts'
import { toast } from '../kit'
import { session as ownSession, type WorkspaceSession } from './session'
import css from './session-notice.module.css'

/** Shown for as long as a list of the workspace could not be loaded or saved. */
export const SessionNotice = observer(({ session = ownSession }: { session?: WorkspaceSession }) => {
  const t = useText()
  const [failed] = session.failed
  if (!failed) return null
  // An open list has been loaded before, so its failure comes from saving.
  const title = failed.isOpen ? t('sivu243', '保存失败') : t('sivu1087', '加载失败')
  const code = reasonOf(failed.failure)?.code
  return (
    <Alert
      className={css.notice}
      color="red"
      icon={<TriangleAlert size={16} />}
      title={code === 'libraryMissing' ? t('sivu2500', '找不到工作空间的文件夹') : title}
    >
      <div className={css.content}>
        <span>{describeError(failed.failure)}</span>
        {code === 'listDamaged' && <RepairButton session={session} />}
        <Button size="xs" onClick={() => session.reload()}>
          {t('sivu331', '重试')}
        </Button>
      </div>
    </Alert>
  )
})

function RepairButton({ session }: { session: WorkspaceSession }) {
  const t = useText()
  const [isBusy, setIsBusy] = useState(false)
  const repair = async () => {
    setIsBusy(true)
    try {
      // The repair rewrites the lists on the host. Inside `whileHostWrites` the changes of the
      // window wait and are then applied to the repaired lists.
      await session.whileHostWrites(() => host.file.repairLists())
    } catch (error) {
      console.error('The lists could not be repaired:', error)
      toast.error(t('sivu1087', '加载失败'), error)
    } finally {
      // Also after an error, so that the user can try the repair again.
      setIsBusy(false)
    }
  }
  return (
    <Button size="xs" variant="default" loading={isBusy} onClick={repair}>
      {t('sivu5429', '修复')}
    </Button>
  )
}
