import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { useStores } from '../common/inject'

/** Starts the page anew in another workspace: the tags and folders that it filters by are not there. */
export const perWorkspace = (Page: ComponentType) =>
  observer(function PageOfWorkspace() {
    return <Page key={useStores().workspaceStore.curWorkspace?.workspaceId} />
  })
