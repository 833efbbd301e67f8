// For tests: a library on disk, and a way to call the tools on it like the runner does.
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, extname, join, parse } from 'node:path'
import { beforeEach } from 'vitest'
import { z } from 'zod'
import type { LibraryFileRecord, PushMessage } from '../../../../bridge/records'
import { resolveUserDataPath } from '../../../host'
import { FakeWindow } from '../../../host/testing/fake-platform'
import { classifyExtension } from '../../../library'
import { writeWorkspaces } from '../../../library/testing/fixtures'
import { documentTools, pluginTools, type ToolContext } from '..'
import type { GeneratedFileResult } from '../generated/record'

/** The members that tests read from a reply; they compare the others as a whole. */
export interface ToolReply extends GeneratedFileResult {
  success: boolean
  error: { message: string }
  text: string
  items: { name: string }[]
  imagePaths: string[]
  outputDir: string
  outputPath: string
  result: { path: string }
  workspaceFile: GeneratedFileResult
  autoImported: GeneratedFileResult
}

export class ToolLibrary {
  readonly path: string
  readonly window = new FakeWindow(1, { page: '', title: '', size: { width: 1, height: 1 } })
  readonly typedPaths: string[] = []
  readonly typedAddresses: string[] = []
  readonly turn = new AbortController()
  readonly context: ToolContext

  /** The library is a folder inside `root`, so other files in `root` lie outside of it. */
  constructor(readonly root: string) {
    this.path = join(root, 'library')
    writeWorkspaces({ own: this.path })
    this.write('file.json', [])
    const { window, typedPaths, typedAddresses, turn } = this
    const turnFacts = { signalId: 'chat-1', signal: turn.signal, temporaryOutputs: new Set<string>() }
    this.context = {
      workspacePath: this.path,
      window,
      typedPaths,
      typedAddresses,
      ...turnFacts,
      showAddress() {},
    }
  }

  /** Returns the reply as the model reads it. */
  async call(name: string, input: object = {}): Promise<ToolReply> {
    const tool = [...documentTools, ...pluginTools].find((one) => one.name === name)
    if (!tool) throw new Error(`There is no tool ${name}`)
    return JSON.parse(JSON.stringify(await tool.run(z.object(tool.input).parse(input), this.context)))
  }

  /** Writes text as it is and everything else as JSON. Returns the absolute path. */
  write(path: string, content: unknown): string {
    const target = join(this.path, path)
    mkdirSync(dirname(target), { recursive: true })
    writeFileSync(target, typeof content === 'string' ? content : JSON.stringify(content))
    return target
  }

  read = (path: string): string => readFileSync(join(this.path, path), 'utf8')

  /** Lists a document, with its file's name as id and name. Returns the absolute path. */
  add(path: string, content = '', fields: Partial<LibraryFileRecord> = {}): string {
    const [{ name }, ext] = [parse(path), extname(path)]
    const record = { fileId: name, name, path, ext, classify: classifyExtension(ext), ...fields }
    this.write('file.json', [...this.records, record])
    return this.write(path, content)
  }

  get records(): LibraryFileRecord[] {
    return JSON.parse(this.read('file.json'))
  }

  get pushes(): PushMessage[] {
    return this.window.pushes.map(([, push]) => push as PushMessage)
  }
}

/** Gives each test of the file a new library. Call it after `ownUserData`. */
export function libraryForEachTest(onCreated: (library: ToolLibrary) => void) {
  beforeEach(() => onCreated(new ToolLibrary(mkdtempSync(resolveUserDataPath('place-')))))
}
