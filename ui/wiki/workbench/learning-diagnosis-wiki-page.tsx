import { observer } from 'mobx-react-lite'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { useLocation, useParams } from 'react-router'
import { useStores } from '../../common/inject'
import { Resizer } from '../../kit'
import { ContentPanel } from './content/content-panel'
import { WorkPanel } from './work-panel/work-panel'
import { Workbench } from './workbench'
import css from './workbench.module.css'
import { WorkbenchHeader } from './workbench-header'

/** The widths of the panels, as shares of the page's width. */
const WORK_SHARE = 0.36
const MIN_WORK_SHARE = 0.28
const MAX_WORK_SHARE = 0.42

/** The page on which learning material becomes pages to review and questions to practise. */
export const LearningDiagnosisWikiPage = observer(function LearningDiagnosisWikiPage() {
  const stores = useStores()
  const [workbench] = useState(() => new Workbench(stores))
  const [workShare, setWorkShare] = useState(WORK_SHARE)
  const page = useRef<HTMLDivElement>(null)
  useAddress(workbench)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another wiki is entered
  useEffect(() => workbench.enterWiki(), [workbench, workbench.wikiId])

  const resize = ({ direction, x }: { direction: 'left' | 'right'; x: number }) => {
    const share = (direction === 'right' ? x : -x) / (page.current?.offsetWidth ?? 1)
    setWorkShare((before) => Math.min(MAX_WORK_SHARE, Math.max(MIN_WORK_SHARE, before + share)))
  }
  return (
    // The page is in Chinese in every interface language, and needs a Chinese typeface.
    <div ref={page} className={css.page} lang="zh-Hans">
      <div
        className={css.bench}
        data-narrow-panel={workbench.narrowPanel}
        style={{ '--work-share': `${workShare * 100}%` } as CSSProperties}
      >
        <WorkbenchHeader workbench={workbench} />
        <div className={css.work}>
          <WorkPanel workbench={workbench} />
          <Resizer onResize={resize} />
        </div>
        <ContentPanel workbench={workbench} />
      </div>
    </div>
  )
})

/** Opens the wiki and page in the address or, without them, in the navigation state. */
function useAddress(workbench: Workbench) {
  const { initialized } = useStores().wikiStore
  const params = useParams()
  const { state } = useLocation()
  const wikiId = params.wikiId?.trim() || state?.wikiId
  const pageId = params.pageId?.trim() || state?.pageId
  useEffect(() => {
    if (!initialized) return
    if (wikiId) workbench.showWiki(wikiId)
    if (pageId) workbench.showPage(pageId)
  }, [workbench, initialized, wikiId, pageId])
}
