import type { WebdavConfig } from '../../common/types'

type Stored = Partial<WebdavConfig> | undefined

/** Returns the whole record with one change. Fields that are not set get their defaults. */
export const withChange = (stored: Stored, change: Partial<WebdavConfig>): WebdavConfig => ({
  id: stored?.id || '',
  syncEnabled: true,
  autoSync: stored?.autoSync || false,
  syncInterval: stored?.syncInterval || 5,
  syncStrategy: stored?.syncStrategy || 'both',
  syncStatus: stored?.syncStatus || 'idle',
  remotePath: stored?.remotePath || '',
  conflictStrategy: stored?.conflictStrategy || 'newer',
  ...change,
})

export const withSwitch = (stored: Stored, syncEnabled: boolean) =>
  withChange(stored, { syncEnabled, syncStatus: 'idle' })

/** Chooses another connection and resets the direction to its default. */
export const withProfile = (stored: Stored, id: string) =>
  withChange(stored, { id, autoSync: false, syncInterval: 5, syncStrategy: 'both', syncStatus: 'idle' })

export const conflictStrategyOf = (stored: Stored) => stored?.conflictStrategy || 'remote'
