// The open tabs of the title bar. They are kept when the page reloads, but not when the application restarts.
import { makeObservable, observableRef, reaction, runInAction } from 'mobx'
import type { Classify } from '../common/types'

export interface TabPage {
  /** Path and query of the page. Each tab has a different one. */
  url: string
  /** The name of a document. For menu pages it is the key of a text or a plain word. */
  title?: string
  /** Menu pages share one tab, which changes in place. */
  isMenu?: boolean
  navMain?: boolean
  /** The kind of tab: the one of the route or, for documents, "pdf-reader" and the like. */
  target?: string
  fileId?: string
  classify?: Classify
  folderId?: string
  subscriptionId?: string
  /** Any other state with which the page was opened. */
  [key: string]: unknown
}

const STORAGE_KEY = 'tab'

class TabsStore {
  /** The tabs in the order of the title bar. */
  tabPages: TabPage[] = []
  /** The `url` of the active tab. */
  lastActiveKey = ''

  constructor() {
    Object.assign(this, readTabs())
    makeObservable(this, { tabPages: observableRef, lastActiveKey: observableRef })
    reaction(
      () => JSON.stringify({ tabPages: this.tabPages, lastActiveKey: this.lastActiveKey }),
      (tabs) => sessionStorage.setItem(STORAGE_KEY, tabs),
    )
  }

  get activeTab(): TabPage | undefined {
    return this.tabPages.find(({ url }) => url === this.lastActiveKey)
  }

  setTabPages(change: (tabs: TabPage[]) => TabPage[]) {
    runInAction(() => {
      this.tabPages = change(this.tabPages)
    })
  }

  addTabPage(tab: TabPage) {
    this.setTabPages((tabs) => [...tabs, tab])
  }

  replaceTabPage(url: string, page: TabPage) {
    this.setTabPages((tabs) => tabs.map((tab) => (tab.url === url ? page : tab)))
  }

  setLastActiveKey(url: string) {
    runInAction(() => {
      this.lastActiveKey = url
    })
  }

  /** Updates the tab of a renamed document or folder. */
  updateTabTitle(id: string, title: string) {
    const isOfId = ({ folderId, fileId }: TabPage) => folderId === id || fileId === id
    this.setTabPages((tabs) => tabs.map((tab) => (isOfId(tab) ? { ...tab, title } : tab)))
  }
}

export const tabsStore = new TabsStore()

function readTabs(): Partial<Pick<TabsStore, 'tabPages' | 'lastActiveKey'>> {
  try {
    return JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '{}')
  } catch (error) {
    console.warn('The open tabs could not be read:', error)
    return {}
  }
}
