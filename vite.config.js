// The window's pages. They become a folder that the browser loads as an extension: relative addresses, no inline script.
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { fakeHost } from './ui/dev/plugin.js'

export default {
  root: join(import.meta.dirname, 'ui'),
  base: './',
  plugins: [react(), fakeHost],
  build: {
    target: 'chrome140',
    rolldownOptions: {
      input: ['index.html', 'translate.html'].map((page) => join(import.meta.dirname, 'ui', page)),
    },
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000, // kilobytes; they come from the disk, not over a network
  },
}
