import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { useStores } from '../common/inject'

/** Starts the page anew in another workspace: the tags and folders that it filters by are not there. */
export const perWorkspace = <Props extends object>(Page: ComponentType<Props>) =>
  observer(function PageOfWorkspace(props: Props) {
    return <Page key={useStores().workspaceStore.curWorkspace?.workspaceId} {...props} />
  })
