import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { packWith7z } from '../seven-zip'
import { appLogger } from './logger'

/** Packs all logs into a ZIP archive and returns its path. `target` is that path, or a folder for the archive. */
export async function exportLogs(target: string): Promise<string> {
  if (!existsSync(appLogger.folder)) throw new Error('Logs directory does not exist')
  const archive = isFolder(target)
    ? join(target, `Sivu-logs-${new Date().toISOString().slice(0, 10)}.zip`)
    : target
  await packWith7z(appLogger.folder, archive)
  return archive
}

const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
