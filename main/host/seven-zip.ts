// Archives are packed and unpacked by the 7-Zip program that comes with the application.

import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { sumBy } from 'es-toolkit'
import { CodedError } from '../../base/errors/coded-error'
import { messageOf } from '../../base/values'
import { readProcessOutput, startProcess } from '../platform'
import { makeNamesReadable } from './archive-names'
import { resolveResourcePath } from './paths'

const programName = process.platform === 'darwin' ? '7za' : '7za.exe'

export const sevenZipPath = resolveResourcePath(
  `../7zip/${programName}`,
  `./resources/7zip/${process.platform}/${process.arch}/${programName}`,
)

/** Turns off the wildcards "*" and "?" in paths. */
const LITERAL_NAMES = '-spd'

/** The progress that 7-Zip prints: the finished percentage, and the number of finished files. */
export interface SevenZipProgress {
  progress: number
  index: number
}

export interface UnzipProgress {
  /** The number of files, estimated from `current` and `percent`. */
  total: number
  current: number
  filePath: string
  type: 'File'
  size: number
  percent: number
}

export interface ArchiveEntry {
  name?: string
  size?: string
  compressed?: string
  attr?: string
  date?: string
  time?: string
  crc?: string
  method?: string
  block?: string
  encrypted?: string
}

/** Adds the folder with its content to the archive, whose extension determines the format. */
export async function packWith7z(folder: string, archive: string): Promise<void> {
  await run7Zip(sevenZipPath, ['a', resolve(archive), resolve(folder), LITERAL_NAMES])
}

const DAMAGE =
  /open (?:the )?file as|Is not archive|Unexpected end|(?:Data|Headers) Error|CRC Failed|password/i

/** Like `unzipWith7z`, but throws an error that can be shown to the user. Its cause has 7-Zip's whole output. */
export async function extractArchive(
  archive: string,
  folder: string,
  onProgress?: (percent: number) => void,
): Promise<void> {
  await unzipWith7z(archive, folder, ({ percent }) => onProgress?.(percent)).catch(throwShownError)
}

/** 7-Zip unpacks no more of an entry than a zip file states. Some other formats state no size, or a wrong one. */
const ZIP_ONLY = '-tzip'

/** Like `extractArchive`, for a zip file from anybody. Throws when its content would fill the disk. */
export async function extractForeignZip(archive: string, folder: string): Promise<void> {
  const list = ['l', '-slt', ZIP_ONLY, LITERAL_NAMES, resolve(archive)]
  const entries = (await run7Zip(sevenZipPath, list).catch(throwShownError)) ?? []
  const unpackedBytes = sumBy(entries, ({ size }) => Number(size) || 0)
  if (wouldFillDisk(unpackedBytes, (await stat(archive)).size))
    throw new CodedError(
      'archiveDamaged',
      {},
      { message: 'The archive is damaged: it unpacks to an absurd size' },
    )
  await unzipWith7z(archive, folder, undefined, ZIP_ONLY).catch(throwShownError)
  await makeNamesReadable(folder)
}

const HARMLESS_BYTES = 16 * 1024 * 1024
const MAX_PACKING_RATIO = 100 // Text is compressed to a tenth at best, but a malicious archive to a thousandth.

export const wouldFillDisk = (unpackedBytes: number, archiveBytes: number): boolean =>
  unpackedBytes > Math.max(HARMLESS_BYTES, MAX_PACKING_RATIO * archiveBytes)

function throwShownError(cause: unknown): never {
  const output = messageOf(cause)
  const reason = /ERROR:\s*(.+)/.exec(output)?.[1] ?? output.split('\n', 1)[0]
  if (DAMAGE.test(output)) throw new CodedError('archiveDamaged', {}, { cause })
  throw new CodedError('archiveNotUnpacked', {}, { detail: reason, cause })
}

/** Extracts the whole archive, and replaces existing files. */
export async function unzipWith7z(
  archive: string,
  destination: string,
  onProgress?: (progress: UnzipProgress) => void,
  extraSwitch?: string,
): Promise<void> {
  try {
    await extractWith7z(archive, destination, (done) => onProgress?.(toUnzipProgress(done)), extraSwitch)
  } catch (error) {
    console.error('unzip error', error)
    throw error
  }
}

/** Returns the content of one file in the archive, or an empty buffer when there is no such file. */
export const readFrom7z = (archive: string, name: string): Promise<Buffer> =>
  readProcessOutput(sevenZipPath, ['e', '-so', LITERAL_NAMES, '--', resolve(archive), name])

export async function extractWith7z(
  archive: string,
  destination: string,
  onProgress?: (progress: SevenZipProgress) => void,
  extraSwitch?: string,
): Promise<void> {
  const args = ['x', resolve(archive), '-y', `-o${resolve(destination)}`, '-bsp1', LITERAL_NAMES]
  await run7Zip(sevenZipPath, extraSwitch ? [...args, extraSwitch] : args, onProgress)
}

/**
 * Returns the entries of the archive when they are asked for ("l" with "-slt"). Paths among the arguments must be
 * absolute: 7-Zip takes a leading "-" for a switch and a leading "@" for a list of files.
 */
export function run7Zip(
  program: string,
  args: string[],
  onProgress?: (progress: SevenZipProgress) => void,
): Promise<ArchiveEntry[] | undefined> {
  return new Promise((done, fail) => {
    const child = startProcess(program, args, { env: { ...process.env, ...UTF8_NAMES } })
    child.stdin.end() // Without input 7-Zip fails instead of asking for a password.
    let output = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text
      const progress = parse7ZipProgress(text)
      if (progress.index !== -1) onProgress?.(progress)
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      output += text
    })
    child.on('error', fail)
    child.on('close', (code, signal) => {
      if (code !== 0) fail(new Error(`7-zip exited with code ${code ?? signal}\n${output}`))
      else done(args[0] === 'l' ? parse7ZipList(output) : undefined)
    })
  })
}

/** In another locale the Linux program writes names from archives of old Windows systems as unusable bytes. */
const UTF8_NAMES = process.platform === 'linux' ? { LC_ALL: 'C.UTF-8' } : {}

/** Returns -1 for both values when the text has no progress. */
export function parse7ZipProgress(text: string): SevenZipProgress {
  const [, progress = -1, index = -1] = /(\d+)% (\d+)/.exec(text) ?? []
  return { progress: Number(progress), index: Number(index) }
}

const toUnzipProgress = ({ progress, index }: SevenZipProgress): UnzipProgress => ({
  total: Math.round((index * 100) / (progress || 1)),
  current: index,
  filePath: '',
  type: 'File',
  size: 0,
  percent: progress,
})

const ENTRY_FIELDS = new Map<string, keyof ArchiveEntry>([
  ['Path', 'name'],
  ['Size', 'size'],
  ['Packed Size', 'compressed'],
  ['Attributes', 'attr'],
  ['CRC', 'crc'],
  ['Method', 'method'],
  ['Block', 'block'],
  ['Encrypted', 'encrypted'],
])

/** Reads the technical listing: a block of "key = value" lines for each entry. */
export function parse7ZipList(output: string): ArchiveEntry[] {
  const lines = output.replace(/\r\n?/g, '\n')
  const entries = lines.split(/^-{10}$/m).at(-1) ?? '' // The part above that line describes the archive itself.
  return entries
    .split(/\n\s*\n/)
    .map(parseEntry)
    .filter((entry) => Object.keys(entry).length > 0)
}

function parseEntry(block: string): ArchiveEntry {
  const entry: ArchiveEntry = {}
  for (const line of block.split('\n')) {
    const [key = '', ...rest] = line.split(' = ')
    const value = rest.join(' = ').trim()
    const field = ENTRY_FIELDS.get(key.trim())
    if (field && rest.length) entry[field] = value
    if (key.trim() === 'Modified') Object.assign(entry, parseTime(value))
  }
  return entry
}

function parseTime(text: string): Pick<ArchiveEntry, 'date' | 'time'> {
  const [date, time, ...more] = text.split(' ')
  return time === undefined || more.length ? {} : { date, time }
}
