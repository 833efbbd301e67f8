// Creates the real files with which the tests of the library work.
import { execFileSync } from 'node:child_process'
import { createWriteStream, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { afterEach, beforeEach, onTestFinished } from 'vitest'
import yazl from 'yazl'
import { defaultLibraryPath, ffmpegPath, resolveUserDataPath, workspaceListPath } from '../../host'

/** Gives each test of the file an empty folder of its own, with the library "Sivu.library" and a folder for sources. */
export function temporaryLibrary() {
  const place = { root: '', library: '', sources: '' }
  beforeEach(() => {
    place.root = mkdtempSync(join(tmpdir(), 'sivu-library-'))
    process.env.SIVU_USER_DATA = join(place.root, 'user-data')
    place.library = defaultLibraryPath()
    place.sources = join(place.root, 'sources')
    for (const folder of [place.library, place.sources, resolveUserDataPath('SivuData')]) {
      mkdirSync(folder, { recursive: true })
    }
  })
  afterEach(() => rmSync(place.root, { recursive: true, force: true }))
  return place
}

/** Stores a list of workspaces, given by name and library folder. The first one is current. */
export function writeWorkspaces(libraries: Record<string, string>) {
  const list = Object.entries(libraries).map(([name, path], index) => {
    mkdirSync(path, { recursive: true })
    return { workspaceId: name, name, path, icon: '', describe: '', isCurrent: index === 0 }
  })
  mkdirSync(dirname(workspaceListPath()), { recursive: true })
  writeFileSync(workspaceListPath(), JSON.stringify(list))
}

export const makeVideo = (path: string, seconds: number, more: string[] = []) =>
  ffmpeg(['-f', 'lavfi', '-i', `testsrc=duration=${seconds}:size=64x48:rate=5`, ...more, path])

export const makeSound = (path: string, seconds: number) =>
  ffmpeg(['-f', 'lavfi', '-i', `sine=duration=${seconds}`, path])

const ffmpeg = (args: string[]) => execFileSync(ffmpegPath, ['-v', 'error', '-y', ...args])

export interface ZipEntry {
  content: string | Uint8Array
  /** A Unix file type and mode. */
  mode?: number
}

export async function makeZip(path: string, entries: Record<string, string | Uint8Array | ZipEntry>) {
  const zip = new yazl.ZipFile()
  for (const [name, entry] of Object.entries(entries)) {
    const { content, mode }: ZipEntry =
      typeof entry === 'string' || entry instanceof Uint8Array ? { content: entry } : entry
    zip.addBuffer(Buffer.from(content), name, mode ? { mode } : {})
  }
  zip.end()
  await pipeline(zip.outputStream, createWriteStream(path))
}

/** Gives entries names that only a malicious archive has. Both names must have the same length. */
export function renameZipEntries(path: string, names: Record<string, string>) {
  let bytes = readFileSync(path, 'latin1')
  for (const [from, to] of Object.entries(names)) {
    if (from.length !== to.length) throw new Error(`"${from}" and "${to}" differ in length`)
    bytes = bytes.replaceAll(from, to)
  }
  writeFileSync(path, bytes, 'latin1')
}

export const LINK_MODE = 0o120777

interface BookOptions {
  metadata?: string
  /** Items of the manifest besides the one chapter. */
  items?: string
  chapter?: string
  /** Pictures by their name in the folder of the package document. */
  pictures?: Record<string, string>
}

/** The files of a small book. */
export const bookFiles = ({ metadata = '', items = '', chapter = '', pictures = {} }: BookOptions = {}) => ({
  mimetype: 'application/epub+zip',
  'META-INF/container.xml':
    '<container><rootfiles><rootfile full-path="OEBPS/book.opf"/></rootfiles></container>',
  'OEBPS/book.opf': `<?xml version="1.0"?>
    <opf:package xmlns:opf="http://www.idpf.org/2007/opf">
      <opf:metadata>${metadata}</opf:metadata>
      <opf:manifest>
        <opf:item id="one" href="text/one.xhtml" media-type="application/xhtml+xml"/>${items}
      </opf:manifest>
      <opf:spine><opf:itemref idref="one"/></opf:spine>
    </opf:package>`,
  'OEBPS/text/one.xhtml': `<html><body>${chapter}</body></html>`,
  ...Object.fromEntries(Object.entries(pictures).map(([name, bytes]) => [`OEBPS/${name}`, bytes])),
})

/** Starts a server on a free port, which stops when the test has ended. */
export async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.close()
    server.closeAllConnections()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}
