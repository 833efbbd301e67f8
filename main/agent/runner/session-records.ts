// The agent's process keeps a record of each session: a file, and a folder with the records of its subagents.
import { readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { maxBy } from 'es-toolkit'
import { ifMissing, pathExists } from '../../host'
import { agentHomeFolder } from '../home'

/**
 * Some services repeat a refused API key in their error message, which the agent then stores in its record of the
 * session.
 */
export async function removeKeyFromRecords(sdkSessionId: string, key: string) {
  const folder = recordsFolder()
  const names = (await pathExists(folder)) ? await readdir(folder, { recursive: true }) : []
  for (const name of names.filter((name) => name.includes(sdkSessionId) && name.endsWith('.jsonl'))) {
    const path = join(folder, name)
    await writeFile(path, (await readFile(path, 'utf8')).replaceAll(key, '***'))
  }
}

/**
 * Returns the path of the newest record of a session, or its id when there is none. By the id alone the agent would not
 * find the records of earlier versions, in which it worked in another folder.
 */
export async function findSessionRecord(sdkSessionId: string): Promise<string> {
  const paths = (await listRecords())
    .map(({ path }) => path)
    .filter((path) => basename(path) === `${sdkSessionId}.jsonl`)
  const facts = await Promise.all(paths.map((path) => stat(path).catch(ifMissing)))
  const newest = maxBy(facts, (one) => one?.mtimeMs ?? 0)
  return paths[facts.indexOf(newest)] ?? sdkSessionId
}

export async function removeSessionRecord(sdkSessionId: string) {
  for (const record of await listRecords()) if (record.sdkSessionId === sdkSessionId) await remove(record)
}

/** Removes the records of all other sessions that were last used before this host started. */
export async function removeOtherRecords(sdkSessionIds: readonly string[]) {
  for (const record of await listRecords()) {
    if (sdkSessionIds.includes(record.sdkSessionId)) continue
    const facts = await stat(record.path).catch(ifMissing)
    if (facts && facts.mtimeMs < performance.timeOrigin) await remove(record)
  }
}

interface SessionRecord {
  sdkSessionId: string
  path: string
}

/** The records lie in one folder for each working folder. */
async function listRecords(): Promise<SessionRecord[]> {
  if (!(await pathExists(recordsFolder()))) return []
  const entries = await readdir(recordsFolder(), { withFileTypes: true })
  const folders = entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => join(recordsFolder(), name))
  const records = await Promise.all(
    folders.map(async (folder) =>
      (await readdir(folder)).map((name) => ({ sdkSessionId: parse(name).name, path: join(folder, name) })),
    ),
  )
  return records.flat()
}

const remove = ({ path }: SessionRecord) => rm(path, { recursive: true, force: true, maxRetries: 3 })

const recordsFolder = () => join(agentHomeFolder(), 'projects')
