// The window's pages. They become a folder that the browser loads as an extension: relative addresses, no inline script.
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { bundledScript } from './scripts/bundled-script.mjs'
import { staticImportsOf } from './scripts/static-imports.mjs'
import { fakeHost } from './ui/dev/plugin.js'

const root = join(import.meta.dirname, 'ui')
const firstScript = join(root, 'shell/start/first-script.ts')
const [mainPage, translatePage] = ['index.html', 'translate.html'].map((page) => join(root, page))

/**
 * All but these do nothing by being imported, so they need not run when an index file only lists them. A bundler can't
 * see it: nearly every component is made by a call of `observer`.
 */
const INERT_MODULES = /[\\/]ui[\\/].*(?<![\\/]main|[\\/]first-script)\.tsx?$/

/**
 * Each file of an extension is a request to the browser's process, which costs more than its bytes. So all that the main
 * window needs at its start comes in two files: what the translate window needs too, and the rest. A small one runs first.
 * Index files also list what only later pages use: that is in a fourth, so that those pages don't need dozens of files.
 */
function startChunks() {
  let inFirst, inMain, inTranslate
  const nameInitial = (id, graph) => {
    inFirst ??= staticImportsOf(firstScript, graph)
    if (inFirst.has(id)) return 'first'
    inMain ??= staticImportsOf(mainPage, graph)
    inTranslate ??= staticImportsOf(translatePage, graph)
    if (!inMain.has(id)) return null
    return inTranslate.has(id) ? 'common' : 'start'
  }
  const nameListed = (id, graph) => (nameInitial(id, graph) ? 'pages' : null)
  const options = { debugName: 'start', includeDependenciesRecursively: false }
  return [
    { ...options, name: nameInitial, tags: ['$initial'], priority: 1 },
    { ...options, name: nameListed },
  ]
}

/** Other module scripts wait for the page's styles. */
const runFirst = {
  name: 'run-first',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => html.replace(/<script(?=[^>]*first-)/, '<script async'),
  },
}

export default {
  root,
  base: './',
  plugins: [react(), bundledScript, fakeHost, runFirst],
  build: {
    target: 'chrome140',
    rolldownOptions: {
      input: [mainPage, translatePage],
      treeshake: { moduleSideEffects: [{ test: INERT_MODULES, sideEffects: false }] },
      output: {
        charset: 'ascii', // A single Chinese character makes the browser keep a whole script in twice the memory.
        codeSplitting: { groups: startChunks() },
      },
    },
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000, // kilobytes; they come from the disk, not over a network
  },
}
