import { existsSync } from 'node:fs'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { agentHomeFolder } from '../home'

/**
 * Some services repeat a refused API key in their error message, which the agent then stores in its record of the
 * session.
 */
export async function removeKeyFromRecords(sdkSessionId: string, key: string) {
  const folder = join(agentHomeFolder(), 'projects')
  const names = existsSync(folder) ? await readdir(folder, { recursive: true }) : []
  for (const name of names.filter((name) => name.includes(sdkSessionId) && name.endsWith('.jsonl'))) {
    const path = join(folder, name)
    await writeFile(path, (await readFile(path, 'utf8')).replaceAll(key, '***'))
  }
}
