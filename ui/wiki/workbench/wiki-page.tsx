import { observer } from 'mobx-react-lite'
import { useParams } from 'react-router'
import { useStores } from '../../common/inject'
import { perWorkspace } from '../../library'
import { getWikiTemplateDefinition } from './templates'

/** The page of all wiki routes: the template of the addressed wiki, or else of the selected one, draws it. */
export const WikiPage = perWorkspace(
  observer(function WikiPage() {
    const { wikiStore } = useStores()
    const { wikiId = '' } = useParams()
    const wiki = wikiStore.wikiData.find((one) => one.wikiId === wikiId.trim()) ?? wikiStore.selectedWiki
    const { component: Workbench } = getWikiTemplateDefinition(wiki)
    return <Workbench />
  }),
)
