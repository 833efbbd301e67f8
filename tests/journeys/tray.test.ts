/*
 * Runs the app on a private D-Bus session bus where the test plays the desktop: `DesktopTray` owns
 * the bus and calls the icon as a panel would. The order matters. The app starts before the panel,
 * so the test first sees that there is no tray and no switch, then that an icon appears without a
 * restart. The item's properties lead to its menu path, and the menu's Quit entry ends the app,
 * which is the last check.
 */
import { existsSync } from 'node:fs'
import { Variant } from '@jellybrick/dbus-next'
import { expect, test } from 'vitest'
import { startApp } from '../app'
import { DesktopTray } from '../stand-ins/desktop-tray'

type Properties = Record<string, Variant>
type MenuNode = [id: number, properties: Properties, children: Variant<MenuNode>[]]

test.runIf(process.platform === 'linux')(
  'the tray icon appears with the panel, follows its switch in the settings, and its menu quits',
  async () => {
    const tray = await DesktopTray.startBus()
    const app = await startApp({ env: { DBUS_SESSION_BUS_ADDRESS: tray.address } })
    const { page } = app
    // Returns an unfinished poll, so each awaited matcher asks the bus again until the count fits
    // or the poll times out.
    const iconCount = () => expect.poll(async () => (await tray.icons()).length)
    const openSettings = () => page.getByRole('button', { name: 'Settings' }).click()
    const toggle = page.getByRole('switch', { name: 'Show tray icon' })

    await openSettings()
    await page.getByText(/v\d+\.\d+/).waitFor()
    expect(await page.evaluate(() => SIVU.setting.hasTray())).toBe(false)
    expect(await toggle.count()).toBe(0)
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'hidden' })

    await tray.startPanel()
    await iconCount().toBe(1)
    await openSettings()
    await toggle.press('Space')
    await iconCount().toBe(0)
    await toggle.press('Space')
    await iconCount().toBe(1)

    const [item] = (await tray.callIcon(
      '/StatusNotifierItem',
      'org.freedesktop.DBus.Properties.GetAll',
      's',
      ['org.kde.StatusNotifierItem'],
    )) as [Properties]
    expect(item.ToolTip?.value).toContain('Sivu AI')
    expect(existsSync(`${item.IconThemePath?.value}/${item.IconName?.value}.png`)).toBe(true)
    await tray.callIcon('/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', 'ii', [0, 0])

    const callMenu = (method: string, signature: string, body: unknown[]) =>
      tray.callIcon(String(item.Menu?.value), `com.canonical.dbusmenu.${method}`, signature, body)
    // Starts at the root, id 0, with no depth limit; the empty list asks for all properties.
    const [, [, , children]] = (await callMenu('GetLayout', 'iias', [0, -1, []])) as [number, MenuNode]
    // A separator has no label, so its type stands in as its name.
    const entries = children.map(({ value: [id, { label, type }] }) => ({ id, name: (label ?? type)?.value }))
    expect(entries.map(({ name }) => name)).toEqual(['Show window', 'separator', 'Restart', 'About', 'Quit'])
    expect(await callMenu('GetGroupProperties', 'aias', [[], []])).toMatchObject([{ length: 5 }])
    await callMenu('EventGroup', 'a(isvu)', [[[entries.at(-1)?.id, 'clicked', new Variant('s', ''), 0]]])
    expect(await app.ended).toMatchObject({ code: 0 })
  },
)
