import { expect, test, vi } from 'vitest'

test.each([
  ['https://sivu.invalid/plugins-v1/Ytdlp.zevar', 'https://packages.example/Ytdlp.zevar'],
  ['HTTPS://SIVU.invalid/Plugins-v1/Ytdlp.zevar', 'https://packages.example/Ytdlp.zevar'],
  ['https://other.example/?from=https://sivu.invalid/plugins-v1', undefined],
  [undefined, undefined],
])('the package link %s leads to %s', async (link, rewritten) => {
  vi.stubEnv('SIVU_PLUGIN_PACKAGE_BASE_URL', 'https://packages.example/')
  vi.resetModules()
  const { rewritePluginPackageUrl } = await import('./plugin-package-url')
  expect(rewritePluginPackageUrl(link)).toBe(rewritten ?? link)
})
