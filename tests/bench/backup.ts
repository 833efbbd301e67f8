// A full backup and its restore in the running application, beside Node's own copy of the same library.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { join } from 'node:path'
import type { BackupResult, WorkspaceRecord } from '../../bridge/records'
import type { Sivu } from '../../bridge/sivu'
import { RunningApp } from '../running-app'
import { type Figure, ratio, timed } from './figure'
import { PlainPage } from './reference/plain-page'
import { heartbeat, longestStandstill, standstillFigure, startIdleProcess } from './standstill'
import { writeDocuments } from './thousand-documents'

/**
 * Times two backups and two restores in the running application, each compared with one fs.cp of
 * the library. The steps build on one another: the first backup fills an empty target, the second
 * finds the same files there, and the restores read from that target after the library was
 * rewritten or partly deleted. Requests run in the window through SIVU, and the host's standstill
 * is read once at the end.
 */
declare const SIVU: Sivu

export async function measureBackup(folder: string): Promise<Figure[]> {
  const userData = mkdtempSync(join(folder, 'backup-'))
  const library = writeDocuments(userData)
  const targetPath = `${userData}-target`
  mkdirSync(targetPath)
  const app = new RunningApp('dist', userData, { env: { NODE_OPTIONS: heartbeat } })
  const idle = await startIdleProcess()
  try {
    await app.open()
    const page = await PlainPage.takeOver(app)
    await page.evaluate(
      (targetPath: string) => SIVU.setting.changeSetting('backup', { targetPath }),
      targetPath,
    )
    const workspaces = app.readJson('SivuData/workspace/workspace.json') as WorkspaceRecord[]
    const backUp = () =>
      timedToTheEnd(() => page.evaluate((list: WorkspaceRecord[]) => SIVU.file.backupAll(list), workspaces))
    const restore = () =>
      timedToTheEnd(() => page.evaluate((path: string) => SIVU.file.restoreBackup(path), targetPath))
    await Promise.all([app.host, idle].map(longestStandstill)) // Forgets the standstills of the start.

    const bare = await timed(() => cp(library.path, `${userData}-bare`, { recursive: true }))
    // The entries are awaited in order, so the second backup starts when the first is complete.
    const figures = [
      ratio('Full backup of 1,000 documents', await backUp(), 1.2, 'fs.cp', bare),
      ratio('The same without changes', await backUp(), 0.3, 'fs.cp', bare),
    ]
    writeDocuments(userData)
    figures.push(ratio('Restore over changed files', await restore(), 2, 'fs.cp', bare))
    rmSync(join(library.path, 'pdf'), { recursive: true })
    figures.push(ratio('Restore of lost files', await restore(), 2, 'fs.cp', bare))

    page.close()
    // Nothing reads the standstill between the reset and here, so it covers both backups and both
    // restores.
    return [...figures, await standstillFigure(app.host, idle)]
  } finally {
    idle.kill()
    await app.stop()
  }
}

const timedToTheEnd = (request: () => Promise<BackupResult>) =>
  timed(async () => {
    const { message, details } = await request()
    // A message with another beginning stops the benchmark, so a failed run can't pass as a fast
    // one. The restores must answer with this message too.
    if (!message.startsWith('backup.success.all')) throw new Error(`${message}: ${details?.errors}`)
  })
