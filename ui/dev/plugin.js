import { join } from 'node:path'
import sirv from 'sirv'

const viewerPage = join(import.meta.dirname, '../../dist/window/pdf-viewer')

/** Lets the pages open in any browser under `npx vite`: a host in memory replaces the real one where that is missing. */
export const fakeHost = {
  name: 'fake-host',
  apply: 'serve',
  transformIndexHtml: () => [
    { tag: 'script', attrs: { type: 'module', src: '/dev/host.ts' }, injectTo: 'head-prepend' },
  ],
  /** Serves the last build of the PDF viewer's page. If there is none, Vite would answer with the window's own page. */
  configureServer({ middlewares }) {
    middlewares.use('/pdf-viewer', sirv(viewerPage, { dev: true }))
    middlewares.use('/pdf-viewer', (_request, response) => response.writeHead(404).end())
  },
}
