import { observer } from 'mobx-react-lite'
import type { CSSProperties } from 'react'
import { cn } from '../../common/class-names'
import type { Classify } from '../../common/types'
import { tabsStore } from '../../navigation'
import css from './reader-containers.module.css'

/** The kinds whose readers draw outside their page, with the start of their containers' ids. */
const prefixes = new Map<Classify | undefined, string>([
  ['pdf', 'split-view-'],
  ['epub', 'epub-view-'],
  ['document', 'doc-view-'],
  ['link', 'link-view-'],
  ['media', 'media-view-'],
])

/**
 * A place for each open document, over the page of its reader. It stays where it is for as long as the document has a
 * tab: a frame that is moved within the document, or taken out of it, loads anew.
 */
export const ReaderContainers = observer(() => {
  const { activeTab, tabPages } = tabsStore
  const isShown = Boolean(activeTab && !activeTab.isMenu)
  const documents = new Map(tabPages.map(({ fileId, classify }) => [fileId, classify]))
  return (
    // Others take the id as a sign that a document is shown.
    <div
      id={isShown ? 'reader-containers' : undefined}
      className={css.layer}
      data-shown={isShown || undefined}
    >
      {[...documents]
        .filter(([fileId, classify]) => fileId && prefixes.has(classify))
        .sort() // whatever the order of the tabs, which the user changes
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

/** Readers put classes and styles of their own on these elements, so nothing but the mark of the shown one changes. */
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
