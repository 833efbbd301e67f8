// Writes the log: one text file per day, in the `logs` folder of the user's data.
import { appendFileSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { createUserDataFolder, resolveUserDataPath } from '../paths'
import { redactSecrets } from './redact'

const LEVELS = ['debug', 'info', 'warn', 'error'] as const
export type LogLevel = (typeof LEVELS)[number]

export interface LoggerOptions {
  folder: string
  maxFileBytes: number
  filesKept: number
  threshold: LogLevel
}

const DATED_LOG = /^\d{4}-\d{2}-\d{2}.*\.log$/
/** Names that only the logger gives: a day's file, and a full file that was renamed. */
const OWN_LOG = /^\d{4}-\d{2}-\d{2}(-\d{4}-\d{2}-\d{2}T[\d-]+Z)?\.log$/

export class FileLogger {
  readonly folder: string
  readonly #options: LoggerOptions
  #threshold: LogLevel

  constructor(options: Partial<LoggerOptions> = {}) {
    this.#options = {
      folder: resolveUserDataPath('logs'),
      maxFileBytes: 10 * 1024 * 1024,
      filesKept: 30,
      threshold: 'info',
      ...options,
    }
    this.folder = this.#options.folder
    this.#threshold = this.#options.threshold
    this.#prepareFolder()
  }

  debug = (message: string, data?: unknown, pluginId?: string) => this.#log('debug', message, data, pluginId)
  info = (message: string, data?: unknown, pluginId?: string) => this.#log('info', message, data, pluginId)
  warn = (message: string, data?: unknown, pluginId?: string) => this.#log('warn', message, data, pluginId)
  error = (message: string, data?: unknown, pluginId?: string) => this.#log('error', message, data, pluginId)

  /** Part of the logger's contract; nothing calls it so far. */
  setLogLevel(level: LogLevel) {
    this.#threshold = level
  }

  getLogFiles(): string[] {
    try {
      return readdirSync(this.folder).filter((name) => name.endsWith('.log'))
    } catch {
      return []
    }
  }

  /** Returns the log of a day, given as YYYY-MM-DD, or "" when there is none. Only tests call it so far. */
  readLogFile(date: string): string {
    if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) return ''
    try {
      return readFileSync(join(this.folder, `${date}.log`), 'utf8')
    } catch {
      return ''
    }
  }

  /** Part of the logger's contract; nothing calls it so far. */
  clearAllLogs() {
    for (const name of readdirSync(this.folder)) rmSync(join(this.folder, name), { recursive: true })
  }

  /** Goes by the date in the name, because some file systems store no creation time. */
  deleteMonthOldLogs() {
    const oldestKept = monthBefore(new Date()).toISOString().slice(0, 10)
    try {
      for (const name of readdirSync(this.folder)) {
        if (!OWN_LOG.test(name) || name.slice(0, 10) >= oldestKept) continue
        rmSync(join(this.folder, name))
        this.info(`Deleted old log file: ${name}`)
      }
    } catch (error) {
      this.error('Error cleaning up old logs:', error)
    }
  }

  #prepareFolder() {
    try {
      createUserDataFolder()
      mkdirSync(this.folder, { recursive: true, mode: 0o777 })
      const newestFirst = this.getLogFiles()
        .filter((name) => DATED_LOG.test(name))
        .sort((a, b) => b.slice(0, 10).localeCompare(a.slice(0, 10)))
      for (const name of newestFirst.slice(this.#options.filesKept)) rmSync(join(this.folder, name))
    } catch (error) {
      console.error('Failed to prepare the log folder:', error)
    }
  }

  #log(level: LogLevel, message: string, data: unknown, pluginId?: string) {
    if (LEVELS.indexOf(level) < LEVELS.indexOf(this.#threshold)) return
    const detail = data === undefined ? undefined : toText(data)
    try {
      this.#write(level, message, detail, pluginId)
    } catch (error) {
      console.error('Failed to write log to file:', error)
    }
    console[level](`[${level.toUpperCase()}]`, message, ...(detail === undefined ? [] : [detail]))
  }

  #write(level: LogLevel, message: string, detail: string | undefined, pluginId?: string) {
    const now = new Date().toISOString()
    const day = now.slice(0, 10)
    const file = join(this.folder, `${day}.log`)
    const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0
    if (size > this.#options.maxFileBytes) {
      renameSync(file, join(this.folder, `${day}-${now.replace(/[:.]/g, '-')}.log`))
    }
    const plugin = pluginId ? ` [${pluginId}]` : ''
    const lines = detail === undefined ? message : `${message}\n${detail}`
    appendFileSync(file, `[${now}] [${level.toUpperCase()}]${plugin} ${lines}\n`)
  }
}

function monthBefore(date: Date): Date {
  const before = new Date(date)
  before.setMonth(date.getMonth() - 1)
  // 31 May becomes "31 April", which is 1 May. Day 0 leads back to 30 April.
  if (before.getDate() !== date.getDate()) before.setDate(0)
  return before
}

function toText(data: unknown): string {
  try {
    const masked = redactSecrets(data)
    return typeof masked === 'object' && masked !== null
      ? JSON.stringify(masked, keepErrors, 2)
      : String(masked)
  } catch (error) {
    return `[Data serialization failed: ${error}]`
  }
}

/** Replaces errors by plain objects, because JSON writes an error as {}. */
function keepErrors(_key: string, value: unknown): unknown {
  if (!(value instanceof Error)) return value
  const { name, message, stack, cause } = value
  return { name, message, stack, ...(cause === undefined ? {} : { cause }) }
}

export const appLogger = new FileLogger()
