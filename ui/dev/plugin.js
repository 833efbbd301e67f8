import { join } from 'node:path'
import sirv from 'sirv'

const viewerPage = join(import.meta.dirname, '../../dist/window/pdf-viewer')

/** Under `npx vite` the pages open in any browser: a host in memory stands in where the real one is missing. */
export const fakeHost = {
  name: 'fake-host',
  apply: 'serve',
  transformIndexHtml: () => [
    { tag: 'script', attrs: { type: 'module', src: '/dev/host.ts' }, injectTo: 'head-prepend' },
  ],
  /** The page of the PDF viewer as it was built last. Without one Vite would answer with the window's own page. */
  configureServer({ middlewares }) {
    middlewares.use('/pdf-viewer', sirv(viewerPage, { dev: true }))
    middlewares.use('/pdf-viewer', (_request, response) => response.writeHead(404).end())
  },
}
