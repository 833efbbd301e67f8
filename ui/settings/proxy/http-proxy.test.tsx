// @vitest-environment jsdom
import { notifications } from '@mantine/notifications'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Answers, fakeHost } from '../../dev/fake-host'
import '../../dev/test-dom'
import type { ProxySetting } from '../../common/types'

/**
 * The setting as the fake host stores it. Both answers below share this variable, so a test can
 * set what the page reads and check what the page wrote.
 */
let proxy: ProxySetting | undefined
const answers: Answers = {
  'setting.getSetting': () => ({ language: 'en', proxy }),
  'setting.changeSetting': (_, value) => {
    proxy = value as ProxySetting
    return {}
  },
}
/**
 * Kept so that a test which replaces this answer can put it back.
 */
const changeSetting = answers['setting.changeSetting']
const fake = fakeHost(answers)
// The globals must exist before the modules below are evaluated. Those are imported dynamically
// because static imports would run ahead of these assignments.
globalThis.SIVU = fake.host
globalThis.hostChannel = fake.hostChannel
const { StoresProvider } = await import('../../common/inject')
const { KitProvider } = await import('../../kit')
const { stores } = await import('../../stores')
const { HttpProxy } = await import('./http-proxy')

/**
 * The port is fixed, so the radio of entry 'a' is labelled "http a:1".
 */
const entry = (hostname: string, active: boolean) => ({ type: 'http' as const, hostname, port: 1, active })

beforeEach(() => {
  proxy = undefined
})
afterEach(() => {
  // Notifications are held in a store outside the rendered tree, so unmounting alone would let a
  // toast reach the next test.
  notifications.clean()
  cleanup()
})

async function open(stored?: ProxySetting) {
  // Set before the store is initialised, so that the settings answer already contains it when the
  // page is rendered.
  proxy = stored
  await stores.settingStore.initSetting()
  render(
    <KitProvider env="test">
      <StoresProvider value={stores}>
        <HttpProxy />
      </StoresProvider>
    </KitProvider>,
  )
}
const radio = (name: string) => screen.getByRole<HTMLInputElement>('radio', { name })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('the list stays whatever the mode, and one entry at most is in use', async () => {
  await open({ type: 'custom', proxy: [entry('a', false), entry('b', true)] })
  fireEvent.click(radio('http a:1'))
  // Choosing 'a' moves the active flag from 'b' to 'a' and leaves the order alone.
  await vi.waitFor(() => expect(proxy?.proxy).toEqual([entry('a', true), entry('b', false)]))
  press('Delete a:1')
  await vi.waitFor(() => expect(proxy?.proxy).toEqual([entry('b', false)]))
  fireEvent.click(radio('No Proxy'))
  // The mode changes, but the list is written along with it and 'b' is kept.
  await vi.waitFor(() => expect(proxy).toEqual({ type: 'none', proxy: [entry('b', false)] }))
  // In this mode the list, the form and the tools are all absent, and with them each button.
  expect(screen.queryByRole('button')).toBeNull()

  fireEvent.click(radio('Use Custom Proxy'))
  press('Add')
  fireEvent.click(await screen.findByRole('radio', { name: 'Socks5' }))
  fireEvent.change(screen.getByRole('textbox', { name: 'Hostname' }), { target: { value: 'c' } })
  press('Save')
  await screen.findByText('Saved')
  // No port was entered, so the label ends at the colon. The new entry is in use at once, which
  // takes the flag from 'b'.
  expect(radio('socks5 c:').checked).toBe(true)
  expect(radio('http b:1').checked).toBe(false)
})

test("an entry that can't be stored stays in its form", async () => {
  await open({ type: 'custom', proxy: [] })
  // The answers are shared by the tests of this file. Restoring in onTestFinished also works if an
  // expectation below fails.
  onTestFinished(() => void Object.assign(answers, { 'setting.changeSetting': changeSetting }))
  answers['setting.changeSetting'] = () => Promise.reject(new Error('No space left'))
  press('Add')
  fireEvent.change(await screen.findByRole('textbox', { name: 'Hostname' }), { target: { value: 'c' } })
  press('Save')
  await screen.findByText('No space left')
  expect(screen.queryByText('Saved')).toBeNull()
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'Hostname' }).value).toBe('c')
})

test('a test shows its time, and what fails is marked until the next one', async () => {
  // The failing lookup below is logged with console.error, which would clutter the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  await open({ type: 'system' })
  answers['setting.testProxy'] = () => 123
  press('Test Connection')
  await screen.findByRole('button', { name: 'Test Connection 123ms' })

  answers['setting.refreshProxy'] = () => Promise.reject(new Error('no answer'))
  press("Look up the system's proxy again")
  await screen.findByText('no answer')
  expect(document.querySelector('.lucide-circle-alert')).not.toBeNull()

  // A null answer is a valid result and not a failure, so the mark on the test button disappears.
  answers['setting.refreshProxy'] = () => null
  press("Look up the system's proxy again")
  await screen.findByText('No proxy is configured in the system')
  expect(document.querySelector('.lucide-circle-alert')).toBeNull()
})

test('without a list there is nothing to test', async () => {
  await open()
  expect(radio('No Proxy').checked).toBe(true)
  fireEvent.click(radio('Use Custom Proxy'))
  // Custom mode with an empty list offers only the form's button, as the tools need at least one
  // entry.
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual(['Add'])
})
