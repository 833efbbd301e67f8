import type { PushMessage } from '../../../bridge/records'
import type { RequestGroup } from '../../host'
import { RequestTable } from '../../host/requests'
import { FakePlatform, FakeWindow } from '../../host/testing/fake-platform'

/** For tests: the real request table and one window, on a fake desktop that displays nothing. */
export function fakeDesktop() {
  const platform = new FakePlatform()
  const window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
  const table = new RequestTable()
  return {
    platform,
    window,
    table,
    register: (group: RequestGroup) => table.add(group({ platform, window })),
    /** Calls a request by its name without "plugin.". The arguments aren't typed, so that tests can pass wrong ones. */
    ask: (name: string, ...args: unknown[]) => table.answer(`plugin.${name}`, args),
    pushes: () => window.pushes.map(([, push]) => push as PushMessage),
  }
}
