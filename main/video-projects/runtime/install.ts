// Installs the video tool. An earlier copy can be used until the new one replaces it.
import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { ensureFolder, getAppPaths, unzipWith7z } from '../../host'
import { sha256File } from '../../library'
import {
  findCliScript,
  findHeadlessBrowserPath,
  getRuntimeInstallDir,
  HYPERFRAMES_VERSION,
  type InstalledRuntime,
  resolveInstalledRuntime,
  runtimeVersion,
  writeRuntimeMarker,
} from './installed-runtime'
import { downloadRuntimeZip, expectedDigest } from './runtime-package'

/**
 * Set only while an installation runs.
 */
let installation: Promise<InstalledRuntime> | undefined

export const isInstallingRuntime = () => installation !== undefined

/** Concurrent calls share one installation. */
export function installHyperframesRuntime(): Promise<InstalledRuntime> {
  // `finally` clears the variable after a failure too, so the next call starts a new attempt
  // instead of getting the old rejection.
  installation ??= install().finally(() => {
    installation = undefined
  })
  return installation
}

async function install(): Promise<InstalledRuntime> {
  const archive = join(getAppPaths().temp.path, 'hyperframes-runtime', `${runtimeVersion}.zip`)
  const target = getRuntimeInstallDir()
  try {
    // An earlier run that was killed may have left its download here.
    await rm(archive, { force: true })
    await downloadRuntimeZip(archive)
    // The digest is compared before unpacking, so a wrong package never reaches the staging
    // folder.
    if ((await sha256File(archive)) !== (await expectedDigest())) {
      throw new Error(
        'The Hyperframes runtime package is damaged or is another one: its SHA-256 digest differs.',
      )
    }
    await installRuntimeFromZip(archive, target)
  } finally {
    await rm(archive, { force: true })
  }
  // Looks at the final folder again, so that success means a runtime which can be found there.
  const runtime = resolveInstalledRuntime(target)
  if (!runtime) throw new Error('Hyperframes runtime installation did not produce a usable CLI.')
  return runtime
}

async function installRuntimeFromZip(archive: string, target: string): Promise<void> {
  // Has to run before the staging folder is created, because that folder's name has the prefix
  // which is removed.
  await removeLeftovers(target)
  // Lies beside the target, so that the later rename stays within one file system and needs no
  // copying.
  const staging = `${target}.staging-${process.pid}-${Date.now()}`
  await ensureFolder(staging)
  try {
    await unzipWith7z(archive, staging)
    // The package may hold the tool at its top level, which the empty name stands for, or in one
    // of two folders.
    const roots = ['', 'hyperframes-cli', `hyperframes-cli-${HYPERFRAMES_VERSION}`].map((name) =>
      join(staging, name),
    )
    const root = roots.find(findCliScript)
    if (!root) throw new Error('Downloaded Hyperframes runtime zip does not contain a usable CLI.')
    if (!findHeadlessBrowserPath(root)) {
      throw new Error('Downloaded Hyperframes runtime zip does not contain the browser runtime.')
    }
    // The patch and the marker are finished in the staging folder, so the target never holds a
    // half-prepared runtime.
    await patchCliBrowserOpen(findCliScript(root))
    await writeRuntimeMarker(root)
    await replaceFolder(root, target)
  } finally {
    // If the root was the staging folder itself, it has been moved away by now, and `force`
    // accepts that.
    await rm(staging, { recursive: true, force: true })
  }
}

/** Removes the folders of an installation during which the host was killed. */
async function removeLeftovers(target: string) {
  const folder = dirname(target)
  // Before the first installation the parent folder may not exist, which counts as having no
  // leftovers.
  const names = await readdir(folder).catch(() => [])
  // The dot after the name keeps the target itself out of the list.
  const leftovers = names.filter((name) => name.startsWith(`${basename(target)}.`))
  await Promise.all(leftovers.map((name) => rm(join(folder, name), { recursive: true, force: true })))
}

/** The old folder is deleted last, so that it can be restored after a failure. */
async function replaceFolder(source: string, target: string) {
  const old = `${target}.old-${process.pid}-${Date.now()}`
  // `ENOENT` means that there is no earlier copy. Any other error stops here, with the earlier
  // copy still in place.
  const hasOld = await rename(target, old).then(
    () => true,
    (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return false
      throw error
    },
  )
  try {
    await rename(source, target)
  } catch (error) {
    // Puts the earlier copy back, and the error still reaches the caller.
    if (hasOld) await rename(old, target)
    throw error
  }
  await rm(old, { recursive: true, force: true })
}

/**
 * Part of the inserted code, so finding it in the file shows that the patch was already made.
 */
const PATCH_MARK = 'SIVU_HYPERFRAMES_DISABLE_BROWSER_OPEN'
/**
 * The address may span lines. The lazy group ends at the first matching `catch`, so two statements
 * aren't taken as one.
 */
const OPENING = /import\("open"\)\.then\(\(mod\) => mod\.default\(([\s\S]*?)\)\)\.catch\(\(\) => \{\s*\}\);/g

/** Patches the tool, which opens the system's browser, so that the variable can prevent that. */
export async function patchCliBrowserOpen(cliPath: string): Promise<void> {
  const source = await readFile(cliPath, 'utf8')
  if (source.includes(PATCH_MARK)) return
  // A function as the replacement keeps `$` signs in the address literal.
  const patched = source.replace(
    OPENING,
    (_statement, address) =>
      `if (process.env.${PATCH_MARK} !== "1") { import("open").then((mod) => mod.default(${address})).catch(() => {\n      }); }`,
  )
  if (patched !== source) await writeFile(cliPath, patched)
}
