// Builds the page of the PDF viewer with its engine. The reader expects the page at `web/viewer.html`.
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { patchRenderer } from './patch-renderer.js'
import { patchWorker } from './worker/patch.js'

const engine = join(import.meta.dirname, '../../node_modules/pdfjs-dist')

export default {
  root: import.meta.dirname,
  base: './',
  plugins: [
    {
      name: 'renderer',
      transform: {
        filter: { id: /pdf\.renderer\.mjs$/ },
        handler: patchRenderer,
      },
    },
    {
      name: 'engine',
      transform: {
        filter: { id: /pdf\.worker\.mjs$/ },
        handler: patchWorker,
      },
      /** Copies the files that only some documents need. */
      writeBundle({ dir }) {
        for (const folder of ['cmaps', 'iccs', 'standard_fonts', 'wasm'])
          cpSync(join(engine, folder), join(dir, 'engine', folder), { recursive: true })
      },
    },
  ],
  build: {
    target: 'chrome140',
    modulePreload: false,
    chunkSizeWarningLimit: 2000, // In kilobytes.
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
