import { expect, test } from 'vitest'
import { conflictStrategyOf, withChange, withProfile, withSwitch } from './webdav-config'

const defaults = {
  id: '',
  syncEnabled: true,
  autoSync: false,
  syncInterval: 5,
  syncStrategy: 'both',
  syncStatus: 'idle',
  remotePath: '',
  conflictStrategy: 'newer',
}
const stored = { id: 'a', syncStrategy: 'push', syncStatus: 'error', remotePath: '/x' } as const

test.each([
  ['turning sync on stores the defaults', withSwitch(undefined, true), {}],
  [
    'turning it off keeps the choices',
    withSwitch(stored, false),
    { ...stored, syncEnabled: false, syncStatus: 'idle' },
  ],
  ['another connection resets the direction', withProfile(stored, 'b'), { id: 'b', remotePath: '/x' }],
  [
    'any other change keeps the failure',
    withChange(stored, { remotePath: '' }),
    { ...stored, remotePath: '' },
  ],
])('%s', (_, config, expected) => {
  expect(config).toEqual({ ...defaults, ...expected })
})

test('a record without a conflict rule syncs with "remote"', () => {
  expect(conflictStrategyOf(stored)).toBe('remote')
})
