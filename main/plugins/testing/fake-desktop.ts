import type { PushMessage } from '../../../bridge/records'
import type { RequestGroup } from '../../host'
import { RequestTable } from '../../host/requests'
import { FakePlatform, FakeWindow } from '../../host/testing/fake-platform'

/** For tests: the real request table and one window, on a desktop that shows nothing. */
export function fakeDesktop() {
  const platform = new FakePlatform()
  const window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
  const table = new RequestTable()
  return {
    platform,
    window,
    table,
    register: (group: RequestGroup) => table.add(group({ platform, window })),
    /** Takes the name without "plugin.", and any arguments, also wrong ones. */
    ask: (name: string, ...args: unknown[]) => table.answer(`plugin.${name}`, args),
    pushes: () => window.pushes.map(([, push]) => push as PushMessage),
  }
}
