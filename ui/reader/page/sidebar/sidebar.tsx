/*
 * Switches between the panels of the sidebar with Mantine tabs. The chosen view is kept in the
 * reader state, so a click only reports it through `onChangeSidebarView`, and the tabs move when
 * the state does.
 */
import { Tabs } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { cn } from '../../../common/class-names'
import { type TextPair, useText } from '../../../common/texts'
import type { ReaderUIProps, SidebarView } from '../../core/reader'
import { FileInfo } from './file-info'
import { OutlineView } from './outline-view'
import css from './sidebar.module.css'
import { ThumbnailsView } from './thumbnails-view'

/**
 * The order here is the order of the tabs.
 */
const views: [SidebarView, TextPair][] = [
  ['thumbnails', ['sivu814', '缩略图']],
  ['outline', ['sivu815', '大纲']],
  ['fileInfo', ['sivu816', '文件信息']],
]

/** The thumbnails, the outline and the file information. All three stay mounted while another one is shown. */
export const Sidebar = observer(({ reader }: { reader: ReaderUIProps }) => {
  const t = useText()
  const { sidebarView } = reader.state
  // The `Record` type makes the compiler demand content for each `SidebarView`, but not an entry
  // in `views`; a new view needs both.
  const content: Record<SidebarView, ReactNode> = {
    thumbnails: <ThumbnailsView reader={reader} />,
    outline: <OutlineView reader={reader} />,
    fileInfo: <FileInfo reader={reader} />,
  }
  return (
    <Tabs
      className={css.sidebar}
      classNames={{ tab: css.tab, tabLabel: css.tabLabel }}
      value={sidebarView}
      onChange={(view) => view && reader.onChangeSidebarView(view as SidebarView)}
      keepMounted
    >
      <Tabs.List className={css.tabs}>
        {views.map(([view, text]) => (
          <Tabs.Tab key={view} value={view} data-tabstop={view === sidebarView ? 1 : undefined}>
            {t(...text)}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {views.map(([view]) => (
        <Panel key={view} view={view} isShown={view === sidebarView}>
          {content[view]}
        </Panel>
      ))}
    </Tabs>
  )
})

interface PanelProps {
  view: SidebarView
  isShown: boolean
  children: ReactNode
}

/**
 * As hidden panels stay in the document, only the one shown may carry the id, which would
 * otherwise occur several times. The `hidden` class goes to the others.
 */
const Panel = ({ view, isShown, children }: PanelProps) => (
  <Tabs.Panel
    id={isShown ? 'sidebarContent' : undefined}
    value={view}
    className={cn('viewWrapper', isShown ? 'sidebar-content' : 'hidden', css.panel)}
  >
    {children}
  </Tabs.Panel>
)
