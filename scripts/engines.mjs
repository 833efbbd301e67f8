// Bundles the folders of `engines/` and packs them as built-in plugins. `docs/engines.md` describes these folders.
// Tests build a single one with: node scripts/engines.mjs bundle|pack SOURCE_FOLDER OUTPUT_FOLDER
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { packPlugin } from './pack-plugin.mjs'
import { bundlerChecks, cacheFolder, isProgram, isStamped, root, stamp } from './project.mjs'

const enginesFolder = join(root, 'engines')

const VERSION_PREFIX = '3.0.'
const VERSION_EPOCH_MS = Date.UTC(2026, 0)
const MAX_PACKAGE_BYTES = 2_000_000
const ICON_PIXELS = 128

/**
 * Too large to bundle, or native. Only a child process may import them: see `startChild`. An older version of Sivu may run
 * a newer engine, so an engine has to work without a library that is added here.
 */
const BORROWED_LIBRARIES = /^(pdfjs-host|@napi-rs\/canvas|@cantoo\/pdf-lib|hyphen)(\/|$)/
const RESOLVE_FROM_APPLICATION = `require = require('node:module').createRequire(process.argv[2]);`

export async function packEngines() {
  const names = readdirSync(enginesFolder).filter(
    (name) => name !== 'common' && existsSync(join(enginesFolder, name, 'manifest.ts')),
  )
  await Promise.all(
    names.map((name) => packEngine(join(enginesFolder, name), join(root, 'resources/AIPlugins'))),
  )
}

/** A package whose content is the same keeps its file and version, so users don't install it again. */
async function packEngine(sourceFolder, packagesFolder) {
  const name = basename(sourceFolder)
  const folder = join(cacheFolder, `engine-${name}-${process.pid}`)
  try {
    const manifest = await bundleEngine(sourceFolder, folder)
    const digest = digestOf(folder)
    const earlier = readdirSync(packagesFolder).filter((file) => file.startsWith(`${manifest.pluginId}@`))
    if (earlier.some((file) => isStamped(`engine-${name}`, `${file} ${digest}`))) return

    writeManifest(folder, { ...manifest, version: nextVersion(earlier) })
    const path = await packPlugin(folder, packagesFolder)
    for (const file of earlier) rmSync(join(packagesFolder, file))
    if (readFileSync(path).length > MAX_PACKAGE_BYTES) {
      throw new Error(`${basename(path)} is too large: borrow its libraries from the application.`)
    }
    stamp(`engine-${name}`, `${basename(path)} ${digest}`)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/**
 * A built-in package is installed only when its version is new. Packages aren't in git, so a fresh checkout can't know
 * which version a user has. The number therefore comes from the clock, in minutes, and always rises.
 */
function nextVersion(earlierFiles) {
  const earlier = earlierFiles.map((file) => Number(file.match(/(\d+)\.zevar$/)?.[1] ?? 0))
  const minutes = Math.floor((Date.now() - VERSION_EPOCH_MS) / 60_000)
  return VERSION_PREFIX + Math.max(minutes, Math.max(0, ...earlier) + 1)
}

function digestOf(folder) {
  const hash = createHash('sha256')
  for (const name of readdirSync(folder).sort()) hash.update(name).update(readFileSync(join(folder, name)))
  return hash.digest('hex')
}

async function bundleEngine(sourceFolder, folder) {
  const source = (file) => resolve(sourceFolder, file)
  const write = async (file, content) => writeFileSync(join(folder, file), await content)
  const children = readdirSync(sourceFolder).filter((file) => file.endsWith('.child.ts'))
  mkdirSync(folder, { recursive: true })
  const [manifest] = await Promise.all([
    evaluateManifest(source('manifest.ts')),
    write('index.js', bundleForHost(source('index.ts'))),
    write('components.js', bundleScreen(source('screen.tsx'))),
    write('icon.png', drawIcon(source('icon.svg'))),
    ...children.map((file) => write(file.replace(/ts$/, 'js'), bundleChild(source(file)))),
  ])
  writeManifest(folder, { ...manifest, version: `${VERSION_PREFIX}0` })
  writeFileSync(join(folder, 'package.json'), '{ "type": "commonjs" }\n')
  cpSync(source('agent.capability.json'), join(folder, 'agent.capability.json'))
  return manifest
}

const writeManifest = (folder, manifest) =>
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest, null, 2))

async function evaluateManifest(input) {
  const code = await bundle(input, { platform: 'node' }, { format: 'esm' })
  return (await import(`data:text/javascript,${encodeURIComponent(code)}`)).default
}

function bundleForHost(input) {
  const external = (id) => {
    if (BORROWED_LIBRARIES.test(id)) throw new Error(`${input} reaches ${id}, which only a child may import.`)
    return false
  }
  return bundle(input, { platform: 'node', external })
}

const bundleChild = (input) =>
  bundle(
    input,
    { platform: 'node', external: BORROWED_LIBRARIES },
    { intro: RESOLVE_FROM_APPLICATION, dynamicImportInCjs: false },
  )

const bundleScreen = (input) =>
  bundle(input, {
    platform: 'browser',
    external: ['react', 'react-dom'],
    transform: { define: { 'process.env.NODE_ENV': '"production"' } },
  })

async function bundle(input, options, outputOptions) {
  const { build } = await import('rolldown')
  const { output } = await build({
    input,
    cwd: root,
    write: false,
    checks: bundlerChecks,
    ...options,
    output: { format: 'cjs', exports: 'named', codeSplitting: false, comments: false, ...outputOptions },
  })
  return output[0].code
}

async function drawIcon(path) {
  const { createCanvas, loadImage } = await import('@napi-rs/canvas')
  const canvas = createCanvas(ICON_PIXELS, ICON_PIXELS)
  canvas.getContext('2d').drawImage(await loadImage(readFileSync(path)), 0, 0, ICON_PIXELS, ICON_PIXELS)
  return canvas.encode('png')
}

if (process.argv[1] && isProgram(import.meta.url)) {
  const [step, sourceFolder, outputFolder] = process.argv.slice(2)
  await { bundle: bundleEngine, pack: packEngine }[step](sourceFolder, outputFolder)
}
