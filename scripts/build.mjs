// Builds the application into `dist`, unless its sources haven't changed since the last build.
import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { bundledScript } from './bundled-script.mjs'
import buildHostPrograms, { hostProgramsFolder } from './host-programs.mjs'
import { lock } from './lock.mjs'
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

/** Builds in a separate process, so that the caller doesn't keep the memory that building takes. */
export function buildAnew() {
  const { status } = spawnSync(process.execPath, [import.meta.filename], { cwd: root, stdio: 'inherit' })
  if (status !== 0) process.exit(1) // The build has printed the reason.
}

/** Leaves out the packages in `resources`, because the build itself creates them. */
const mark = () =>
  fingerprint(
    sources.map((path) => join(root, path)),
    (path) => !path.endsWith('.zevar'),
  )
export const isBuilt = () => existsSync(dist) && isStamped('build', mark())

async function build() {
  const built = mark() // Taken before the build, so that a change during it is built next time.
  // Tests and Vite's own tools set another value, which makes the built React several times slower.
  process.env.NODE_ENV = 'production'
  const { build: viteBuild } = await import('vite')
  const { packEngines } = await import('./engines.mjs')
  const folder = join(cacheFolder, `build-${process.pid}`)
  const common = { logLevel: 'warn' }
  const rolldownOptions = { checks: bundlerChecks }
  try {
    await showProgress([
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
    cpSync(join(folder, 'window/pdf-viewer'), join(folder, 'apps/pdfjs'), { recursive: true }) // For the static server.
    copyResources(folder)
    replaceDist(folder)
    stamp('build', built)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Prints the number of each part when it is done, all on one line. */
async function showProgress(parts) {
  let done = 0
  process.stdout.write('Building Sivu …')
  try {
    await Promise.all(
      parts.map(async (part) => {
        await part
        done++
        process.stdout.write(` ${done}/${parts.length}`)
      }),
    )
  } finally {
    process.stdout.write('\n')
  }
}

/** Builds the classic script that runs in a page before the page's own scripts. */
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

/** Puts all modules that are needed to start the browser into one file, because everything else waits for them. */
function launchChunk() {
  let inLaunch
  const name = (id, graph) => {
    inLaunch ??= staticImportsOf(handOver, graph)
    return inLaunch.has(id) ? 'launch' : null
  }
  return { name, debugName: 'launch', includeDependenciesRecursively: false }
}

/**
 * Builds the host into a flat folder, because it finds its resources relative to its modules. File names change with
 * their contents, because the start script may already have loaded files of an older build.
 */
const host = (outDir) => ({
  configFile: false,
  root,
  plugins: [bundledScript],
  ssr: {
    noExternal: true,
    external: [
      '@anthropic-ai/claude-agent-sdk', // its licence allows no copy, and it starts a script in its own folder
      'pdfjs-host', // loads a worker in its own folder, and a native canvas
      '@napi-rs/canvas', // native
      'bufferutil', // native, and optional for `ws`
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

/** Copies the resources for this machine next to the host's folder, where the host looks for them. */
function copyResources(folder) {
  for (const name of readdirSync(join(root, 'resources'))) {
    const source = join(root, 'resources', name)
    const forThisMachine = join(source, process.platform, process.arch)
    cpSync(existsSync(forThisMachine) ? forThisMachine : source, join(folder, name), { recursive: true })
  }
}

/** Replaces `dist` by renaming, so that it never contains half a build. */
function replaceDist(folder) {
  const old = `${folder}.old`
  if (existsSync(dist)) renameSync(dist, old)
  renameSync(folder, dist)
  rmSync(old, { recursive: true, force: true })
}

if (isProgram(import.meta.url) && !isBuilt()) {
  const release = lock()
  try {
    if (!isBuilt()) await build()
  } catch (error) {
    console.error(error.message)
    process.exitCode = 1
  } finally {
    release()
  }
}
