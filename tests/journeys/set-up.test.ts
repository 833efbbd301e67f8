/*
 * Runs the project's set-up scripts in separate Node processes, with temporary folders for what
 * they change. Each test prepares a folder and a short piece of code that imports the real script,
 * then starts it with execFile. The promise rejects when the process fails or runs out of time, so
 * a normal end is already part of the check. Paths such as scripts and node_modules are relative,
 * so the tests must run from the project's root.
 */
import { execFile } from 'node:child_process'
import {
  chmodSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

const ENGINE = 'node_modules/pdfjs-host'

test('two starts at once set up a copy whose patches have changed', async () => {
  const folder = copyProject()
  const patches = join(folder, 'scripts/patches.mjs')
  // $& stands for the matched text, so the line becomes 'const texFont = true &&'. If the text
  // isn't found, replace changes nothing, which the next check would reveal.
  const changed = readFileSync(patches, 'utf8').replace('const texFont =', '$& true &&')
  expect(changed).toContain('const texFont = true &&')
  writeFileSync(patches, changed)

  const run = async (name: string, code: string) => {
    writeFileSync(join(folder, name), code)
    await promisify(execFile)(process.execPath, [name], { cwd: folder })
  }
  const setUp = (name: string) => run(name, "import { setUp } from './scripts/setup.mjs'\nsetUp()")
  // Both processes work on the same copy, under different script names so that neither overwrites
  // the other's file.
  await Promise.all([setUp('first.mjs'), setUp('second.mjs')])
  // Loading the patched module fails if the two runs have left it broken.
  await run('load.mjs', `import './${ENGINE}/legacy/build/pdf.worker.mjs'`)
  expect(readFileSync(join(folder, ENGINE, 'legacy/build/pdf.worker.mjs'), 'utf8')).toContain(
    'texFont = true &&',
  )
})

// The first text of each pair completes the title, and the second is code that runs before the
// lock is taken. Permission bits don't hold back root, so the read-only case gives up that
// identity first.
test.each([
  [
    'with the lock of an ended process that had the same id',
    "mkdirSync('.lock'); writeFileSync('.lock/' + process.pid, '')",
  ],
  ['that is read-only', "chmodSync('.', 0o555); if (process.getuid() === 0) process.setuid(65534)"],
])('a copy %s needs no wait', async (_, prepare) => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-lock-'))
  // The folder is made writable again first, since entries can't be removed from a read-only
  // folder.
  onTestFinished(() => {
    chmodSync(folder, 0o755)
    rmSync(folder, { recursive: true })
  })
  for (const name of ['lock.mjs', 'project.mjs']) cpSync(`scripts/${name}`, join(folder, 'scripts', name))
  // The lock is imported dynamically, because static imports would run before the preparation. The
  // first call of lock()() takes the lock and the second calls what it returned.
  const code = `import { chmodSync, mkdirSync, writeFileSync } from 'node:fs'
    ${prepare}
    const { lock } = await import('./scripts/lock.mjs')
    lock()()`
  writeFileSync(join(folder, 'start.mjs'), code)
  // The time limit turns an endless wait into a failure.
  await promisify(execFile)(process.execPath, ['start.mjs'], { cwd: folder, timeout: 30_000 })
})

test('apt is asked again while the system installs its own updates', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-apt-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // mkdir succeeds just once, so the first call reports the lock and exits with 100. Later calls
  // find the folder there, skip the branch and exit with 0.
  const lockedOnce = `#!/bin/sh
    if mkdir '${folder}/tried' 2>/dev/null; then
      echo 'E: Could not get lock /var/lib/apt/lists/lock. It is held by process 1 (apt-get)' >&2
      exit 100
    fi`
  writeFileSync(join(folder, 'apt-get'), lockedOnce, { mode: 0o755 })
  // The process claims to be root before the script is loaded.
  const code = `process.getuid = () => 0
    const { updateDebianIndex } = await import('./scripts/programs.mjs')
    updateDebianIndex()`
  // The folder comes first in PATH, so the script above is found before a real apt-get.
  const env = { ...process.env, PATH: `${folder}:${process.env.PATH}` }
  const run = promisify(execFile)(process.execPath, ['--input-type=module', '-e', code], { env })
  expect(await run).toEqual({ stdout: expect.stringContaining('Waiting'), stderr: '' })
})

/** Shares all packages but the patched one. */
function copyProject() {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-set-up-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, 'node_modules'))
  // The links lead to the project's own packages, so patching through one would change the
  // project. The patched package is therefore left out here and copied below.
  for (const name of readdirSync('node_modules'))
    if (name !== '.cache' && name !== 'pdfjs-host')
      symlinkSync(resolve('node_modules', name), join(folder, 'node_modules', name))
  for (const path of [ENGINE, 'scripts', 'base', 'package.json', 'package-lock.json'])
    cpSync(path, join(folder, path), { recursive: true })
  return folder
}
