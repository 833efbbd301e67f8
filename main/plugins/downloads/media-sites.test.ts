/*
 * Checks how media addresses are recognised and cleaned, and which forms of a proxy the downloader
 * receives. Both are tables of inputs and expected results. The proxy agents are only constructed,
 * so nothing connects to a network.
 */
import { HttpsProxyAgent } from 'https-proxy-agent'
import { SocksProxyAgent } from 'socks-proxy-agent'
import { expect, test } from 'vitest'
import { getDownloaderProxyHostPort, getDownloaderProxyUrl } from './downloader-proxy'
import { cleanDownloadUrl, detectMediaSite } from './media-sites'

// The YouTube rows lose `t=9` but keep a playlist, and a `youtu.be` address has no `v` to rebuild
// from. `p=2` keeps a Bilibili address whole.
test.each([
  ['youtube.com/watch?t=9&v=abc', 'YouTube', 'https://www.youtube.com/watch?v=abc'],
  ['youtube.com/watch?v=abc&list=L', 'YouTube', 'http://youtube.com/watch?v=abc&list=L'],
  ['https://youtu.be/abc?t=9', 'YouTube', 'https://youtu.be/abc?t=9'],
  ['https://www.bilibili.com/video/BV1/?from=a', 'Bilibili', 'https://www.bilibili.com/video/BV1'],
  ['https://www.bilibili.com/video/BV1?from=a', 'Bilibili', 'https://www.bilibili.com/video/BV1?from=a'],
  ['https://www.bilibili.com/video/BV1/?p=2', 'Bilibili', 'https://www.bilibili.com/video/BV1/?p=2'],
  [' HTTPS://X.com/a?v=1 ', 'Twitter', 'HTTPS://X.com/a?v=1'],
  ['example.org/film?v=1', 'Other', 'http://example.org/film?v=1'],
])('%s is of the site %s and becomes %s', (url, site, cleaned) => {
  expect([detectMediaSite(url), cleanDownloadUrl(url)]).toEqual([site, cleaned])
})

// An empty string and a blank one give different messages.
test('an address that is missing or blank is refused', () => {
  expect(() => cleanDownloadUrl('')).toThrow('Invalid URL: URL must be a non-empty string')
  expect(() => cleanDownloadUrl('  ')).toThrow('Invalid URL: URL cannot be empty')
})

// Without a port, an https proxy gets 443. The SOCKS agent holds its port as a number, which has
// to come out as text.
test.each([
  [new HttpsProxyAgent('https://proxy.test'), 'https://proxy.test/', { host: 'proxy.test', port: '443' }],
  [new HttpsProxyAgent('http://proxy.test:81'), 'http://proxy.test:81/', { host: 'proxy.test', port: '81' }],
  [new SocksProxyAgent('socks://proxy.test:9'), 'socks://proxy.test:9', { host: 'proxy.test', port: '9' }],
  [undefined, undefined, undefined],
])('the downloader’s forms of proxy %#', (agent, url, hostPort) => {
  expect([getDownloaderProxyUrl(agent), getDownloaderProxyHostPort(agent)]).toEqual([url, hostPort])
})
