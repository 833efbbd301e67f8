import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { useStores } from '../common/inject'

/** Remounts the page in another workspace, which lacks the tags and folders that the page may filter by. */
export const perWorkspace = <Props extends object>(Page: ComponentType<Props>) =>
  observer(function PageOfWorkspace(props: Props) {
    return <Page key={useStores().workspaceStore.curWorkspace?.workspaceId} {...props} />
  })
