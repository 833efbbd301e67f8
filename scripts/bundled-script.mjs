// Bundles code for pages that aren't ours into a text: `import source from './module.ts?bundled'`.
import { bundlerChecks, root } from './project.mjs'

const SUFFIX = '?bundled'

export const bundledScript = {
  name: 'bundled-script',
  enforce: 'pre',
  async load(id) {
    if (!id.endsWith(SUFFIX)) return undefined
    const { source, files } = await bundleScript(id.slice(0, -SUFFIX.length))
    for (const path of files) this.addWatchFile(path)
    return `export default ${JSON.stringify(source)}`
  },
}

/** `source` is one self-contained expression, whose value is the module's default export. */
async function bundleScript(entry) {
  const { build } = await import('vite')
  const [{ output }] = await build({
    configFile: false,
    root,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'chrome140',
      lib: { entry, formats: ['iife'], name: 'bundled' },
      rolldownOptions: { checks: bundlerChecks },
    },
  })
  const [{ code, moduleIds }] = output
  return { source: `(() => { ${code}\nreturn bundled })()`, files: moduleIds }
}
