// Reads and changes a library, or a folder of a server, without the host.
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, relative } from 'node:path'
import type { OpenRecord } from '../../../../bridge/records'

export class Folder {
  constructor(readonly path: string) {}

  /** Anything but a text or bytes is written as JSON. */
  write(files: Record<string, unknown>) {
    for (const [name, content] of Object.entries(files)) {
      const file = join(this.path, name)
      makeOpenFolder(dirname(file))
      const beside = join(dirname(file), '.test.000000000000.tmp')
      writeFileSync(
        beside,
        typeof content === 'string' || Buffer.isBuffer(content) ? content : JSON.stringify(content),
      )
      renameSync(beside, file)
    }
  }

  text(name: string): string | undefined {
    const file = join(this.path, name)
    return existsSync(file) ? readFileSync(file, 'utf8') : undefined
  }

  list(name: string): OpenRecord[] {
    return JSON.parse(this.text(name) ?? '[]')
  }

  /** Changes the record whose `keyField` has the value that `change` gives it. */
  changeRecord(name: string, keyField: string, change: OpenRecord) {
    const changed = this.list(name).map((one) =>
      one[keyField] === change[keyField] ? { ...one, ...change } : one,
    )
    this.write({ [name]: changed })
  }

  /** Returns the relative paths of all files, including hidden ones. */
  names(): string[] {
    if (!existsSync(this.path)) return []
    const files = readdirSync(this.path, { recursive: true, withFileTypes: true }).filter((entry) =>
      entry.isFile(),
    )
    return files.map((entry) => relative(this.path, join(entry.parentPath, entry.name))).sort()
  }

  /** Returns the contents that must be the same on all sides after a sync. */
  contents(): Record<string, unknown> {
    const names = this.names().filter((name) => !/(^|\/)\./.test(name) && name !== 'sivu.json')
    const withoutOwner = (field: string, value: unknown) =>
      /^(workspaceId|worspacePath)$/.test(field) ? undefined : value
    const read = (name: string) =>
      name.endsWith('.json') ? JSON.parse(this.text(name) ?? '', withoutOwner) : this.text(name)
    return Object.fromEntries(names.map((name) => [name, read(name)]))
  }

  /** Returns the versions of a file that `.replaced` holds. */
  replaced(name: string): string[] {
    const kept = this.names().filter((one) => one.replace(/^\.replaced\/[^/]+\//, '/') === `/${name}`)
    return kept.map((one) => this.text(one) ?? '')
  }
}

/** Apache and nginx run as another user, so every new folder has to be writable for all. */
function makeOpenFolder(path: string) {
  if (existsSync(path)) return
  makeOpenFolder(dirname(path))
  mkdirSync(path)
  chmodSync(path, 0o777)
}

export const documentRecord = (fileId: string, ext = 'pdf') => ({
  fileId,
  name: fileId,
  classify: ext,
  path: `/${ext}/${fileId}/${fileId}.${ext}`,
  workspaceId: 'first',
})

export const trashEntry = (record: OpenRecord) => ({
  id: record.fileId,
  classify: record.classify,
  name: record.name,
  workspaceId: record.workspaceId,
  originalData: record,
})
