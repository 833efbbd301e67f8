/** Under `npx vite` the pages open in any browser: a host in memory stands in where the real one is missing. */
export const fakeHost = {
  name: 'fake-host',
  apply: 'serve',
  transformIndexHtml: () => [
    { tag: 'script', attrs: { type: 'module', src: '/dev/host.ts' }, injectTo: 'head-prepend' },
  ],
}
