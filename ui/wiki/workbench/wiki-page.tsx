import { observer } from 'mobx-react-lite'
import { useParams } from 'react-router'
import { useStores } from '../../common/inject'
import { perWorkspace } from '../../library'
import { getWikiTemplateDefinition } from './templates'

/**
 * The page of all wiki routes. It shows the wiki in the address or else the selected one, with the page of its
 * template.
 */
export const WikiPage = perWorkspace(
  observer(function WikiPage() {
    const { wikiStore } = useStores()
    const { wikiId = '' } = useParams()
    const wiki = wikiStore.wikiData.find((one) => one.wikiId === wikiId.trim()) ?? wikiStore.selectedWiki
    const { component: Workbench } = getWikiTemplateDefinition(wiki)
    return <Workbench />
  }),
)
