/*
 * Registers each group of `requestGroups` in one request table, with a fake platform and window,
 * and expects the table to report no request as unanswered.
 */
import { expect, test } from 'vitest'
import { RequestTable } from './host/requests'
import { FakePlatform } from './host/testing/fake-platform'
import { requestGroups } from './request-groups'

test('every request has one handler', async () => {
  const platform = new FakePlatform()
  const window = await platform.windows.open({ page: '', title: '', size: { width: 1, height: 1 } })
  const table = new RequestTable()
  for (const group of requestGroups) table.add(group({ platform, window }))
  expect(table.unanswered).toEqual([])
})
