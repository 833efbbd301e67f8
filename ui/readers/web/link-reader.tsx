// A small browser in a tab. The outside page is drawn over this component, in the container that the layout keeps for
// it.
import { EmptyState, Loader } from '@mantine/core'
import { Globe } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useLocation, useParams } from 'react-router'
import { customEvents, eventBus } from '../../common/events'
import { useStores } from '../../common/inject'
import { useText } from '../../common/texts'
import { Delayed, LoadFailure } from '../../kit'
import { tabsStore, useOpenedRecord, useReaderContainer } from '../../navigation'
import { LinkPage } from './link-page'
import css from './link-reader.module.css'
import { LinkToolbar } from './link-toolbar'

/** The route state that `openLinkTab` sets for a new tab. */
interface LinkRouteState {
  link?: string
  earlierUrls?: string[]
}

export const LinkReader = observer(() => {
  const t = useText()
  const page = useLinkPage()
  const { address, isLoading, hasBeenReady, hasFailed } = page.state
  const isActive = tabsStore.lastActiveKey === page.tabUrl

  // The side panel belongs to the active tab, so pages in the background do not report changes.
  useEffect(() => {
    if (isActive && address) eventBus.emit(customEvents.openLinkChange, page.linkFile ?? null)
  }, [page, isActive, address])

  return (
    <div className={css.reader}>
      <LinkToolbar page={page} />
      <div className={css.content}>
        {isLoading && (
          <Delayed>
            <EmptyState role="status" icon={<Loader size={24} />} description={t('sivu139', '加载中')} />
          </Delayed>
        )}
        {!isLoading && hasFailed && (
          <LoadFailure
            title={t('sivu2305', '无法打开')}
            description={t('sivu4500', '请检查网址和网络连接。')}
            onRetry={page.session.refresh}
          />
        )}
        {!isLoading && !hasFailed && !hasBeenReady && (
          <Delayed>
            <EmptyState icon={<Globe size={32} />} description={t('sivu779', '请输入 URL 开始浏览...')} />
          </Delayed>
        )}
      </div>
    </div>
  )
})

function useLinkPage(): LinkPage {
  const { fileId = '' } = useParams()
  const stores = useStores()
  const [page] = useState(() => new LinkPage(fileId, stores))
  const record = useOpenedRecord()
  const container = useReaderContainer(`link-view-${fileId}`)
  const routeState: LinkRouteState | null = useLocation().state
  const [firstState] = useState(routeState)

  useEffect(() => {
    const link = record?.link ?? firstState?.link
    if (container && link) page.initWebPageSession(container, link, firstState?.earlierUrls)
    return () => page.dispose()
  }, [page, container, record, firstState])

  // The user has entered this tab's address in another tab. The page here may have another address by now.
  useEffect(() => {
    if (routeState !== firstState && routeState?.link) page.openLinkTab(routeState.link)
  }, [page, routeState, firstState])
  return page
}
