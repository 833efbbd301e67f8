// Builds the application into `dist`, unless its sources are those of the last build.
import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { bundledScript } from './bundled-script.mjs'
import buildHostPrograms, { hostProgramsFolder } from './host-programs.mjs'
import { bundlerChecks, cacheFolder, fingerprint, isProgram, isStamped, root, stamp } from './project.mjs'
import { staticImportsOf } from './static-imports.mjs'

const sources = [
  'base',
  'bridge',
  'engines',
  'main',
  'ui',
  'locales',
  'apps',
  'resources',
  'scripts',
  'package.json',
  'package-lock.json',
  'vite.config.js',
]
const dist = join(root, 'dist')

export function buildIfChanged() {
  if (!isBuilt()) buildAnew()
}

/** In a process of its own, so that the caller keeps none of the memory that building takes. */
export function buildAnew() {
  const { status } = spawnSync(process.execPath, [import.meta.filename], { cwd: root, stdio: 'inherit' })
  if (status !== 0) process.exit(1) // the build has said why
}

/** The packages in `resources` are made by the build itself. */
const mark = () =>
  fingerprint(
    sources.map((path) => join(root, path)),
    (path) => !path.endsWith('.zevar'),
  )
export const isBuilt = () => existsSync(dist) && isStamped('build', mark())

async function build() {
  const built = mark() // taken before, so that a change made meanwhile is built next time
  // Tests and Vite's own tools set another one, with which React is built several times slower.
  process.env.NODE_ENV = 'production'
  const { build: viteBuild } = await import('vite')
  const { packEngines } = await import('./engines.mjs')
  const folder = join(cacheFolder, `build-${process.pid}`)
  const common = { logLevel: 'warn' }
  const rolldownOptions = { checks: bundlerChecks }
  try {
    await Promise.all([
      viteBuild({
        ...common,
        configFile: join(root, 'vite.config.js'),
        build: { outDir: join(folder, 'window'), emptyOutDir: false, rolldownOptions },
      }),
      viteBuild({
        ...common,
        configFile: join(root, 'apps/pdf-viewer/vite.config.js'),
        build: { outDir: join(folder, 'window/pdf-viewer'), emptyOutDir: false, rolldownOptions },
      }),
      viteBuild({ ...common, ...pageScript(join(folder, 'main')) }),
      viteBuild({ ...common, ...host(join(folder, 'main')) }),
      buildHostPrograms(),
      packEngines(),
    ])
    cpSync(hostProgramsFolder, join(folder, 'programs'), { recursive: true })
    cpSync(join(folder, 'window/pdf-viewer'), join(folder, 'apps/pdfjs'), { recursive: true }) // for the static server
    copyResources(folder)
    replaceDist(folder)
    stamp('build', built)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Runs in a page before the page's own scripts: one classic script. */
const pageScript = (outDir) => ({
  configFile: false,
  root,
  build: {
    outDir,
    emptyOutDir: false,
    target: 'chrome140',
    rolldownOptions: {
      checks: bundlerChecks,
      input: join(root, 'bridge/page.ts'),
      output: { format: 'iife', entryFileNames: 'page-script.js' },
    },
  },
})

const handOver = join(root, 'main/hand-over.ts')

/** All that is needed to start the browser comes in one file, since everything else waits for it. */
function launchChunk() {
  let inLaunch
  const name = (id, graph) => {
    inLaunch ??= staticImportsOf(handOver, graph)
    return inLaunch.has(id) ? 'launch' : null
  }
  return { name, debugName: 'launch', includeDependenciesRecursively: false }
}

/**
 * A flat folder: the host finds its resources from the place of its modules. Their names change with their contents,
 * since the start script may have loaded the ones of an older build.
 */
const host = (outDir) => ({
  configFile: false,
  root,
  plugins: [bundledScript],
  ssr: {
    noExternal: true,
    external: [
      '@anthropic-ai/claude-agent-sdk', // its licence allows no copy, and it starts a script from beside itself
      'pdfjs-host', // loads its worker from beside itself, and a native canvas
      '@napi-rs/canvas', // native
      'bufferutil', // native, and only tried for by `ws`
      'utf-8-validate',
    ],
  },
  build: {
    ssr: true,
    outDir,
    emptyOutDir: false,
    target: 'node20',
    rolldownOptions: {
      checks: bundlerChecks,
      input: [join(root, 'main/index.ts'), handOver],
      output: {
        entryFileNames: '[name].js',
        chunkFileNames: '[name]-[hash].js',
        codeSplitting: { groups: [launchChunk()] },
      },
    },
  },
})

/** Beside the host's folder, and only those for this machine: there the host looks for them. */
function copyResources(folder) {
  for (const name of readdirSync(join(root, 'resources'))) {
    const source = join(root, 'resources', name)
    const forThisMachine = join(source, process.platform, process.arch)
    cpSync(existsSync(forThisMachine) ? forThisMachine : source, join(folder, name), { recursive: true })
  }
}

/** In one step, so that nobody ever finds half a build. */
function replaceDist(folder) {
  const old = `${folder}.old`
  if (existsSync(dist)) renameSync(dist, old)
  renameSync(folder, dist)
  rmSync(old, { recursive: true, force: true })
}

if (isProgram(import.meta.url) && !isBuilt()) {
  await build().catch((error) => {
    console.error(error.message)
    process.exitCode = 1
  })
}
