// Packs the archive from which Sivu installs the video tool on request, because no server offers it.
import { execFileSync, execSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findOnPath } from './programs.mjs'
import { cacheFolder, fingerprint, isStamped, root, stamp } from './project.mjs'

const source = join(root, 'video-runtime')
const target = join(root, 'resources/video-runtime')
const archive = join(target, 'hyperframes-cli.zip')

/** Needed only for commands that Sivu never runs. The first is most of the download, and takes 300 MB on the disk. */
const unusedPackages = ['onnxruntime-node', '@google/genai']

/** Prints its error instead of throwing it, so that only the tests that need the archive fail. */
export function packVideoRuntime() {
  // Uses the content of the lock file and not its time, because Git can rewrite it unchanged, and packing takes long.
  const lock = createHash('sha1')
    .update(readFileSync(join(source, 'package-lock.json')))
    .digest('hex')
  const mark = () => lock + fingerprint([target])
  if (isStamped('video-runtime', mark())) return
  const folder = join(cacheFolder, 'video-runtime')
  try {
    console.log('Packing the video tool …')
    rmSync(folder, { recursive: true, force: true })
    cpSync(source, folder, { recursive: true })
    // An install script of `onnxruntime-node` would download from a server of its own.
    execSync('npm ci --ignore-scripts --loglevel=error', { cwd: folder, stdio: 'inherit' })
    removeUnused(join(folder, 'node_modules'))
    writeArchive(folder)
    stamp('video-runtime', mark())
  } catch (error) {
    console.error(`The video tool could not be packed: ${error.message}`)
    process.exitCode = 1
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function removeUnused(packages) {
  for (const name of unusedPackages) rmSync(join(packages, name), { recursive: true })
  for (const path of readdirSync(packages, { recursive: true })) {
    // 7-Zip refuses the links in these folders, or replaces them by files.
    if (path.endsWith('.bin')) rmSync(join(packages, path), { recursive: true, force: true })
  }
}

function writeArchive(folder) {
  const program = findOnPath(['7za', '7zz'])
  if (!program) throw new Error('7-Zip is missing')
  const packed = join(folder, 'packed.zip')
  execFileSync(program, ['a', '-mx=5', packed, 'node_modules'], { cwd: folder, stdio: 'ignore' })
  mkdirSync(target, { recursive: true })
  const digest = createHash('sha256').update(readFileSync(packed)).digest('hex')
  writeFileSync(`${packed}.sha256`, `${digest}\n`)
  // Replaced by renaming. Writing in place would also change the files of a copy of the project that uses hard links.
  for (const ending of ['', '.sha256']) renameSync(packed + ending, archive + ending)
}
