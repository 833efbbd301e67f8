/*
 * Checks FileLogger on real files in a temporary folder, while the clock is faked. The fixed time
 * decides the file names, the time stamps and which logs count as old, so the tests can compare
 * whole names and contents.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FileLogger } from './logger'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sivu-logs-'))
  // Half a second before midnight in UTC, so that advancing by 500 ms reaches the file of the next
  // day.
  vi.useFakeTimers({ now: new Date('2024-05-31T23:59:59.500Z') })
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const content = (name: string) => readFileSync(join(folder, name), 'utf8')

test('an entry has time, level, plugin and data; each day has its own file', () => {
  const logger = new FileLogger({ folder })
  logger.debug('left out')
  logger.warn('Slow', { seconds: 9, apiKey: 'sk-1' }, 'Whisper')
  vi.advanceTimersByTime(500)
  logger.info('Count', 3)
  expect(content('2024-05-31.log')).toBe(
    '[2024-05-31T23:59:59.500Z] [WARN] [Whisper] Slow\n{\n  "seconds": 9,\n  "apiKey": "***"\n}\n',
  )
  expect(content('2024-06-01.log')).toBe('[2024-06-01T00:00:00.000Z] [INFO] Count\n3\n')
})

test('errors keep their message wherever they stand in the data', () => {
  const logger = new FileLogger({ folder })
  // JSON.stringify alone would leave out the name, message and cause of an error, because they are
  // not enumerable.
  logger.error('Uncaught Exception:', { error: new TypeError('No page', { cause: new Error('Gone') }) })
  expect(content('2024-05-31.log')).toMatch(/"name": "TypeError",\s+"message": "No page".*"message": "Gone"/s)
})

test('data that cannot be written do not lose the entry', () => {
  const logger = new FileLogger({ folder })
  // An object that contains itself makes JSON.stringify throw.
  const circle: Record<string, unknown> = {}
  circle.self = circle
  logger.error('Round', circle)
  expect(content('2024-05-31.log')).toContain('Round\n[Data serialization failed: ')
})

test('a full file is moved aside', () => {
  writeFileSync(join(folder, '2024-05-31.log'), 'four')
  // The file already holds 4 bytes, more than the 3 allowed, so it is renamed before the entry is
  // written.
  new FileLogger({ folder, maxFileBytes: 3 }).info('Next')
  // The time of the move follows the day, with dashes for the colons and the dot.
  expect(content('2024-05-31-2024-05-31T23-59-59-500Z.log')).toBe('four')
  expect(content('2024-05-31.log')).toBe('[2024-05-31T23:59:59.500Z] [INFO] Next\n')
})

test('a start keeps the newest files, and those that are no logs of a day', () => {
  const names = ['2024-01-01.log', '2024-01-02.log', '2024-01-03.log', 'notes.log']
  for (const name of names) writeFileSync(join(folder, name), '')
  // The constructor itself cleans up. Of the three daily logs the oldest goes; notes.log doesn't
  // count towards the two.
  new FileLogger({ folder, filesKept: 2 })
  expect(readdirSync(folder)).toEqual(names.slice(1))
})

test('the clean-up goes by the date in the name, over one calendar month', () => {
  // One month before 31 May is 30 April, as there is no 31 April, and that day is still kept. The
  // diary begins with an old date, but more text follows it, so it is no daily log.
  const kept = [
    '2024-04-30.log',
    '2024-05-01-2024-05-01T10-00-00-000Z.log',
    '2024-01-01 diary.log',
    'old.log',
  ]
  const old = ['2024-04-29.log', '2024-04-29-2024-04-29T10-00-00-000Z.log']
  // All files are written just now, so their modification times can't tell the old ones apart.
  for (const name of [...kept, ...old]) writeFileSync(join(folder, name), '')
  new FileLogger({ folder }).deleteMonthOldLogs()
  expect(kept.filter((name) => existsSync(join(folder, name)))).toEqual(kept)
  expect(old.filter((name) => existsSync(join(folder, name)))).toEqual([])
})
