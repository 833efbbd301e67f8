// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { fakeHost } from '../../dev/fake-host'

/**
 * The fake host reads this at each call, so one host can first fail and later succeed.
 */
let isDamaged = true
globalThis.SIVU = fakeHost({
  'file.restoreBackup': () => {
    if (isDamaged) throw new Error('The backup is damaged')
    return { success: true, message: 'backup.success.all_workspaces_restored' }
  },
}).host
/**
 * Imported dynamically, because static imports would run before the fake host is in place.
 */
const { session } = await import('../../library')
const { restoreBackup } = await import('./restore')

test('running jobs end with a restore, since the browser would otherwise ask about the reload, but not when it fails', async () => {
  let isRunning = true
  session.register({
    hasJobs: () => isRunning,
    cancelJobs: () => {
      isRunning = false
    },
  })
  // The thrown error becomes the status 'failed', and the job must still be running then.
  expect([(await restoreBackup('/backup', {}, undefined)).status, session.hasJobs]).toEqual(['failed', true])
  isDamaged = false
  expect([(await restoreBackup('/backup', {}, undefined)).status, session.hasJobs]).toEqual(['done', false])
})
