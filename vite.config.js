// The window's pages. They become a folder that the browser loads as an extension: relative addresses, no inline script.
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { bundledScript } from './scripts/bundled-script.mjs'
import { fakeHost } from './ui/dev/plugin.js'

const root = join(import.meta.dirname, 'ui')
const firstScript = join(root, 'shell/start/first-script.ts')
const [mainPage, translatePage] = ['index.html', 'translate.html'].map((page) => join(root, page))

/**
 * Each file of an extension is a request to the browser's process, which costs more than its bytes. So all that the main
 * window needs at its start comes in two files: what the translate window needs too, and the rest. A small one runs first.
 */
function startChunks() {
  let inFirst, inMain, inTranslate
  const name = (id, graph) => {
    inFirst ??= staticImportsOf(firstScript, graph)
    if (inFirst.has(id)) return 'first'
    inMain ??= staticImportsOf(mainPage, graph)
    inTranslate ??= staticImportsOf(translatePage, graph)
    if (!inMain.has(id)) return null
    return inTranslate.has(id) ? 'common' : 'start'
  }
  return { name, debugName: 'start', includeDependenciesRecursively: false }
}

function staticImportsOf(entry, graph) {
  const ids = new Set([entry])
  for (const id of ids) for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) ids.add(imported)
  return ids
}

export default {
  root,
  base: './',
  plugins: [react(), bundledScript, fakeHost],
  build: {
    target: 'chrome140',
    rolldownOptions: {
      input: [mainPage, translatePage],
      output: { codeSplitting: { groups: [startChunks()] } },
    },
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000, // kilobytes; they come from the disk, not over a network
  },
}
