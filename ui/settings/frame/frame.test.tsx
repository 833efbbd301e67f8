// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeHost } from '../../dev/fake-host'
import '../../dev/test-dom'
import type { SettingPageProps } from './page-props'

// Must be set before the dynamic imports below, whose modules may already use the host while they
// load.
globalThis.SIVU = fakeHost().host
const { eventBus } = await import('../../common/events')
const { KitProvider } = await import('../../kit')
const { PageCode } = await import('../../kit')
const { settingEntries } = await import('./entries')

/** Stands for a page with an inner view. */
function Plugins({ onPathChange, resetSignal, aiPluginId, initialView }: SettingPageProps) {
  // The path item has no `onClick`, so the breadcrumb has to use its own reset for the step of the
  // page.
  const open = () => onPathChange([{ label: 'Inner' }])
  // The text shows three properties at once: 'ocr list 0' means the plugin 'ocr', the view 'list'
  // and no reset so far.
  return <button type="button" onClick={open}>{`${aiPluginId} ${initialView} ${resetSignal}`}</button>
}
const group = settingEntries.find(({ value }) => value === 'integration')
// Changes the group in place, since the side column and the lookup share the same entry objects.
// The simple page then stands in both tabs.
if (group && 'tabs' in group) {
  const page = new PageCode(async () => Plugins)
  group.tabs = [
    { value: 'aiPlugin', label: ['sivu22', '全选'], page },
    { value: 'agentService', label: ['sivu17', '取消'], page },
  ]
}
const { SettingsDialog } = await import('./settings-dialog')

afterEach(cleanup)

const button = (name: string) => screen.getByRole('button', { name })
/**
 * The separators are icons without text, so the names of the steps follow each other directly, as
 * in 'SettingsSelect allInner'.
 */
const crumbs = () => document.querySelector('.mantine-Breadcrumbs-root')?.textContent

function open(wanted: Parameters<typeof eventBus.emit<'show:setting'>>[1]) {
  const dialog = (
    <KitProvider env="test">
      <SettingsDialog />
    </KitProvider>
  )
  // Only the first call in a test renders. Later calls reach the dialog that is already open,
  // through the event alone.
  if (!screen.queryByRole('dialog')) render(dialog)
  eventBus.emit('show:setting', wanted)
}

test('a page shows the way to its inner view, and returns from there when it is chosen again', async () => {
  open({ tab: 'aiPlugin', aiPluginId: 'ocr' })
  fireEvent.click(await screen.findByText('ocr list 0'))
  expect(crumbs()).toBe('SettingsSelect allInner')
  // Chooses the page that is already shown, which must empty the path and raise the signal from 0
  // to 1.
  fireEvent.click(within(screen.getByRole('navigation')).getByRole('button', { name: 'Select all' }))
  expect(crumbs()).toBe('SettingsSelect all')
  await screen.findByText('ocr list 1')

  // An event without a tab must change nothing, so the signal is still 1.
  eventBus.emit('preference:change:tab:to', {})
  await screen.findByText('ocr list 1')
  eventBus.emit('preference:change:tab:to', { tab: 'proxy' })
  await vi.waitFor(() => expect(crumbs()).toBe('SettingsProxy'))
})

test('the settings can be asked for while they are open, with a view of their own', async () => {
  open({ tab: 'agentService', agentServiceView: 'retrieval' })
  // 'undefined' is the plugin id, which this request doesn't give.
  await screen.findByText('undefined retrieval 0')
  // The view of the earlier request must not stay: without one the page starts with 'list' again.
  open({ tab: 'agentService' })
  await screen.findByText('undefined list 0')
  // The view belongs to the AI services, so the plugin page is expected to get 'list' although
  // 'retrieval' is asked for.
  open({ tab: 'aiPlugin', agentServiceView: 'retrieval' })
  await screen.findByText('undefined list 0')
})

test('a folded group hides its pages, and the shown one stays', async () => {
  open({ tab: 'aiPlugin' })
  await screen.findByText('undefined list 0')
  fireEvent.click(button('Integrations'))
  expect(button('Integrations').getAttribute('aria-expanded')).toBe('false')
  // Queries by role skip hidden elements, so this holds even if the folded links stay in the
  // document.
  expect(screen.queryByRole('button', { name: 'Select all' })).toBeNull()
  // `getByText` throws when nothing matches, so it needs no `expect`.
  screen.getByText('undefined list 0')
})
