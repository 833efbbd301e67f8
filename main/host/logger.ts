// One text file a day in the user's data folder.
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { join } from 'node:path'
import { resolveUserDataPath } from './paths'
import { redactSecrets } from './redact'

const LEVELS = ['debug', 'info', 'warn', 'error'] as const
export type LogLevel = (typeof LEVELS)[number]

export interface LoggerOptions {
  folder: string
  maxFileBytes: number
  filesKept: number
  threshold: LogLevel
}

const DATED_LOG = /^(\d{4}-\d{2}-\d{2}).*\.log$/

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

  /** The content of a day's file, named as YYYY-MM-DD; "" when there is none. */
  readLogFile(date: string): string {
    if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) return ''
    try {
      return readFileSync(join(this.folder, `${date}.log`), 'utf8')
    } catch {
      return ''
    }
  }

  clearAllLogs() {
    for (const name of this.getLogFiles()) rmSync(join(this.folder, name), { force: true })
  }

  #prepareFolder() {
    try {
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
    const masked = redactSecrets(data)
    try {
      this.#write(level, message, masked, pluginId)
    } catch (error) {
      console.error('Failed to write log to file:', error)
    }
    console[level](`[${level.toUpperCase()}]`, message, ...(masked === undefined ? [] : [masked]))
  }

  #write(level: LogLevel, message: string, data: unknown, pluginId?: string) {
    const now = new Date().toISOString()
    const day = now.slice(0, 10)
    const file = join(this.folder, `${day}.log`)
    if (existsSync(file) && statSync(file).size > this.#options.maxFileBytes) {
      renameSync(file, join(this.folder, `${day}-${now.replace(/[:.]/g, '-')}.log`))
    }
    const plugin = pluginId ? ` [${pluginId}]` : ''
    const detail = data === undefined ? '' : `\n${toText(data)}`
    appendFileSync(file, `[${now}] [${level.toUpperCase()}]${plugin} ${message}${detail}\n`)
  }
}

function toText(data: unknown): string {
  if (typeof data !== 'object' || data === null) return String(data)
  try {
    return JSON.stringify(data, keepErrors, 2)
  } catch (error) {
    return `[Data serialization failed: ${error}]`
  }
}

/** JSON would write an error as {}. */
function keepErrors(_key: string, value: unknown): unknown {
  if (!(value instanceof Error)) return value
  const { name, message, stack, cause } = value
  return { name, message, stack, ...(cause === undefined ? {} : { cause }) }
}

export const appLogger = new FileLogger()
