// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { Captions, MessageCircle } from 'lucide-react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { eventBus } from '../../common/events'
import { StoresProvider } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import '../../dev/test-dom'
import type { Stores } from '../../common/inject'
import { KitProvider } from '../../kit'
import { tabsStore } from '../../navigation'
import type { AIPane } from './ai-panes'
import { AISidebar } from './ai-sidebar'

/**
 * Each record's fileId equals its classify, so 'pdf' and 'media' serve as both the id and the
 * kind.
 */
const records = ['pdf', 'media'].map((classify) => ({ fileId: classify, classify }) as LibraryFileRecord)
const dataStore = { getFileData: (id?: string) => records.find(({ fileId }) => fileId === id) }

/**
 * The text names the file that the pane received, so a query for 'chat of pdf' checks the whole
 * way from the active tab to the pane.
 */
const shows = (name: string) => (props: { file?: LibraryFileRecord }) => (
  <p>{`${name} of ${props.file?.fileId}`}</p>
)
const panes: AIPane[] = [
  {
    name: 'chat',
    text: ['sivu188', 'AI 问答'],
    icon: MessageCircle,
    component: shows('chat'),
    shownOn: ['chat:addContext'],
  },
  {
    name: 'subtitles',
    text: ['sivu125', '笔记'],
    icon: Captions,
    component: shows('subtitles'),
    isOffered: (file) => file?.classify === 'media',
    shownOn: ['media:subtitle:panel:open'],
  },
]

// tabsStore is shared by all tests, so the tabs and the active key are set again before each one.
// The url equals the fileId, which lets 'media' select its tab.
beforeEach(() => {
  tabsStore.setTabPages(() => records.map(({ fileId }) => ({ url: fileId, fileId })))
  tabsStore.setLastActiveKey('media')
  render(
    <KitProvider env="test">
      <StoresProvider value={{ dataStore } as unknown as Stores}>
        <AISidebar panes={panes} sidebarOpen width={500} onToggle={onToggle} onResize={() => {}} />
      </StoresProvider>
    </KitProvider>,
  )
})
afterEach(cleanup)
/**
 * Nothing here resets this mock, so the count of one in the last test relies on no other test
 * pressing the button.
 */
const onToggle = vi.fn()

const offered = () => screen.getAllByRole('tab').map((tab) => tab.textContent)
const chosen = () => screen.getByRole('tab', { selected: true }).textContent

test('it offers what suits the active document, and keeps its panes', () => {
  expect(offered()).toEqual(['Chat', 'Notes'])
  // The payload has no fileId, so it counts as meant for the shown document.
  act(() => eventBus.emit('media:subtitle:panel:open', {}))
  expect(chosen()).toBe('Notes')
  const chat = screen.getByText('chat of media')

  // The subtitles pane is no longer offered, so the first pane takes over, although the earlier
  // choice is still stored.
  act(() => tabsStore.setLastActiveKey('pdf'))
  expect([offered(), chosen()]).toEqual([['Chat'], 'Chat'])
  expect(chat.textContent).toBe('chat of pdf')
  // This replaces the stored choice. Without it, going back to 'media' would select 'Notes' again.
  act(() => eventBus.emit('chat:addContext', { fileId: 'pdf' }))
  act(() => tabsStore.setLastActiveKey('media'))
  expect(chosen()).toBe('Chat')
})

test('a web page tells which document it shows; that holds for its tab alone', () => {
  act(() => eventBus.emit('open:link:change', { fileId: 'link' } as LibraryFileRecord))
  // A change of the tabs must not drop the link, which is tied to the key 'media'.
  act(() => tabsStore.updateTabTitle('media', 'Moved'))
  screen.getByText('chat of link')
  act(() => tabsStore.setLastActiveKey('pdf'))
  screen.getByText('chat of pdf')
  // The id differs from 'pdf', so the parse result is ignored.
  act(() => eventBus.emit('update:parse:pdf', { fileId: 'other', parseData: 1 }))
  screen.getByText('chat of pdf')
})

test('its button hides it', () => {
  fireEvent.click(screen.getByRole('button', { name: 'Hide side panel' }))
  expect(onToggle).toHaveBeenCalledOnce()
})
