// The page of the PDF viewer with its engine. `web/viewer.html` is where the page's users look for it.
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { patchWorker } from './worker/patch.js'

const engine = join(import.meta.dirname, '../../node_modules/pdfjs-dist')

export default {
  root: import.meta.dirname,
  base: './',
  plugins: [
    {
      name: 'engine',
      transform: {
        filter: { id: /pdf\.worker\.mjs$/ },
        handler: patchWorker,
      },
      /** Loaded only by the documents that need them. */
      writeBundle({ dir }) {
        for (const folder of ['cmaps', 'iccs', 'standard_fonts', 'wasm'])
          cpSync(join(engine, folder), join(dir, 'engine', folder), { recursive: true })
      },
    },
  ],
  build: {
    target: 'chrome140',
    modulePreload: false,
    chunkSizeWarningLimit: 2000, // kilobytes
    rolldownOptions: {
      input: {
        viewer: join(import.meta.dirname, 'web/viewer.html'),
        worker: join(engine, 'build/pdf.worker.mjs'),
        renderer: join(import.meta.dirname, 'renderer.ts'),
      },
      output: {
        entryFileNames: ({ name }) => (name === 'viewer' ? 'assets/[name].js' : 'engine/[name].js'),
        assetFileNames: 'assets/[name][extname]',
      },
    },
  },
}
