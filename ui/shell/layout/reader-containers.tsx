import { observer } from 'mobx-react-lite'
import type { CSSProperties } from 'react'
import { cn } from '../../common/class-names'
import type { Classify } from '../../common/types'
import { tabsStore } from '../../navigation'
import css from './reader-containers.module.css'

/** The kinds of documents whose readers draw into a container here, with the prefix of the container's id. */
const prefixes = new Map<Classify | undefined, string>([
  ['pdf', 'split-view-'],
  ['epub', 'epub-view-'],
  ['document', 'doc-view-'],
  ['link', 'link-view-'],
  ['media', 'media-view-'],
])

/**
 * Holds a container for each open document, above the page of its reader. A container must stay at its place in the DOM as
 * long as the document has a tab, since a frame that is moved or removed loads its content again.
 */
export const ReaderContainers = observer(() => {
  const { activeTab, tabPages } = tabsStore
  const isShown = Boolean(activeTab && !activeTab.isMenu)
  const documents = new Map(tabPages.map(({ fileId, classify }) => [fileId, classify]))
  return (
    // Other code uses this id to find out whether a document is shown.
    <div
      id={isShown ? 'reader-containers' : undefined}
      className={css.layer}
      data-shown={isShown || undefined}
    >
      {[...documents]
        .filter(([fileId, classify]) => fileId && prefixes.has(classify))
        .sort() // The containers must not move when the user reorders the tabs.
        .map(([fileId, classify]) => (
          <Container
            key={fileId}
            fileId={fileId as string}
            classify={classify as Classify}
            isShown={isShown && fileId === activeTab?.fileId}
          />
        ))}
    </div>
  )
})

interface ContainerProps {
  fileId: string
  classify: Classify
  isShown: boolean
}

/** Readers set classes and styles on these elements, so only the mark of the shown document may change here. */
function Container({ fileId, classify, isShown }: ContainerProps) {
  const isPdf = classify === 'pdf'
  return (
    <div
      id={prefixes.get(classify) + fileId}
      className={cn(css.container, css[classify], isPdf && 'split-view')}
      style={isPdf ? ({ '--annotation-sidebar-width': '0px' } as CSSProperties) : undefined}
      data-shown={isShown || undefined}
    >
      {isPdf && <div id={`primary-view-${fileId}`} className={cn(css.view, 'primary')} />}
      {isPdf && <div id={`secondary-view-${fileId}`} />}
    </div>
  )
}
