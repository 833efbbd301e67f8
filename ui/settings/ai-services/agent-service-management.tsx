/*
 * Switches between the list of services, the editor of one service and the retrieval settings. The
 * services and the retrieval draft are held here, above the views, so they outlast a change of
 * view. The views get data as props and report back through callbacks that save, remove or set the
 * next view.
 */
import { observer } from 'mobx-react-lite'
import { useCallback, useState } from 'react'
import type { AgentService } from '../../../bridge/ai'
import type { SettingPageProps } from '../frame/page-props'
import { RetrievalSettings } from './retrieval-settings'
import { ServiceEditor } from './service-editor'
import { ServiceList } from './service-list'
import { useRetrievalDraft } from './use-retrieval-draft'
import { useServices } from './use-services'

/** The editor creates a new service if it gets none. */
type View = { name: 'list' | 'retrieval' } | { name: 'editor'; service?: AgentService }

const listView: View = { name: 'list' }

/** The page that lists the AI services, with the editor of a service and the settings for document search. */
export const AgentServiceManagement = observer(function AgentServiceManagement({
  initialView,
  agentServiceId,
  resetSignal,
  onPathChange,
}: SettingPageProps) {
  const { services, state, isBusy, save, remove } = useServices(resetSignal)
  // Passing undefined until the services are loaded keeps "not known yet" apart from "there are
  // none".
  const retrieval = useRetrievalDraft(state === 'loaded' ? services : undefined)
  const [view, setView] = useState<View>({ name: initialView })
  const [seenSignal, setSeenSignal] = useState(resetSignal)
  const [wantedId, setWantedId] = useState(agentServiceId)
  const showList = useCallback(() => setView(listView), [])
  // State is adjusted during rendering, so the old view is not shown first. The new signal must be
  // remembered here, or each render would set state again without end.
  if (seenSignal !== resetSignal) {
    setSeenSignal(resetSignal)
    showList()
  }
  // The wanted service is opened once, after loading. Without clearing the id, going back to the
  // list would open the editor again. An unknown id leaves the view as it is.
  if (wantedId && state === 'loaded') {
    setWantedId(undefined)
    const service = services.find(({ id }) => id === wantedId)
    if (service) setView({ name: 'editor', service })
  }

  if (view.name === 'retrieval') {
    return (
      <RetrievalSettings
        services={services}
        isLoading={state === 'loading'}
        retrieval={retrieval}
        onBack={showList}
        onPathChange={onPathChange}
      />
    )
  }
  if (view.name === 'editor') {
    return (
      <ServiceEditor
        service={view.service}
        services={services}
        isBusy={isBusy}
        onSave={async (record) => {
          // Each opening of the editor creates a new view object, so even the same service opened
          // again counts as another view below.
          const isSaved = await save(record, view.service)
          // The user may have opened another view in the meantime and typed into it.
          if (isSaved) setView((shown) => (shown === view ? listView : shown))
          return isSaved
        }}
        onBack={showList}
        onPathChange={onPathChange}
      />
    )
  }
  return (
    <ServiceList
      services={services}
      isLoading={state === 'loading'}
      isBusy={isBusy}
      onEdit={(service) => setView({ name: 'editor', service })}
      onCreate={() => setView({ name: 'editor' })}
      onDelete={remove}
      onShowRetrieval={() => setView({ name: 'retrieval' })}
    />
  )
})
