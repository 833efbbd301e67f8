import { expect, test } from 'vitest'
import { isWebURL, mergePath, toFileUrl } from './addresses'
import { removeFolder } from './folders'
import { bytesToMegabytes, removeCodeBlock, secondsToHMS, toTime } from './formats'
import { generateObjectKey, generatepid, generateUUIDFromString, hashCode } from './ids'
import { buildSivuServiceUrl, getLink, normalizeSivuWebLocale, withSivuWebLocale } from './links'
import type { FolderRecord } from './types'

test.each([
  ['https://example.com', true],
  ['//example.com', true],
  ['https://sub.example.com:8080/a?b=c#d', true],
  ['ftp://user:secret@example.org/file', true],
  ['http://例子.中国/路径', true],
  ['http://8.8.8.8/dns', true],
  ['http://localhost:3000', false],
  ['http://127.0.0.1', false],
  ['http://192.168.1.10/x', false],
  ['http://172.20.0.5', false],
  ['http://172.32.0.5', true],
  ['http://-bad.example.com', false],
  ['https://example.com/a b', false],
  ['example.com', false],
  ['javascript://example.com', false],
])('%s is on the public web: %s', (text, expected) => {
  expect(isWebURL(text)).toBe(expected)
})

test.each([
  ['/sivu/', 'home', '/sivu/home'],
  ['sivu', '', '/sivu'],
  ['', '/x/', '/x'],
  ['', '/', '/'],
])('path %s and %s', (first, second, expected) => {
  expect(mergePath(first, second)).toBe(expected)
})

test.each([
  ['/lib #1/100%?.mp4', 'file:///lib%20%231/100%25%3F.mp4'],
  ['C:\\lib\\讲座.mp4', 'file:///C:/lib/%E8%AE%B2%E5%BA%A7.mp4'],
  ['\\\\server\\share\\a.mp4', 'file://server/share/a.mp4'],
])('the file address of %s', (path, address) => {
  expect(toFileUrl(path)).toBe(address)
})

test.each([
  [0, '00:00'],
  [61.2, '01:02'],
  [59.5, '01:00'],
  [3599.5, '01:00:00'],
  [3600, '01:00:00'],
  [3725, '01:02:05'],
])('%d seconds', (seconds, expected) => {
  expect(secondsToHMS(seconds)).toBe(expected)
})

test('times in every stored form, and sizes', () => {
  const date = new Date(1700000000000)
  expect([date, date.toISOString(), date.getTime()].map(toTime)).toEqual(Array(3).fill(1700000000000))
  expect([undefined, null, 'no date'].map(toTime)).toEqual([0, 0, 0])
  expect(bytesToMegabytes(1.5 * 1024 * 1024)).toBe('1.50')
})

test.each([
  ['```markdown\n# Title\n\nText\n```', '# Title\n\nText'],
  ['```\nplain\n```  \n', 'plain'],
  ['# Title', 'Title'],
  ['before\n```Markdown\ninner\n```\nafter', 'before\ninner\nafter'],
  ['no fence', 'no fence'],
])('an answer without its fences: %j', (text, expected) => {
  expect(removeCodeBlock(text)).toBe(expected)
})

test('ids from texts are stable, new ids and keys differ', () => {
  expect(hashCode('')).toBe(0)
  expect(hashCode('hello')).toBe(99162322)
  expect(generateUUIDFromString('hello')).toBe('00000000-0000-4000-a000-000005e918d2')
  expect(new Set(Array.from({ length: 100 }, generatepid)).size).toBe(100)
  expect(generateObjectKey()).toMatch(/^[2-9A-NP-Z]{8}$/)
})

test('links to the site', () => {
  expect(buildSivuServiceUrl('https://site.example//', 'feedback')).toBe('https://site.example/feedback')
  expect(buildSivuServiceUrl('https://site.example', 'HTTPS://other.example')).toBe('HTTPS://other.example')
  expect(['zh_TW', 'zh', 'ja', 'ko', ''].map(normalizeSivuWebLocale)).toEqual([
    'zh-TW',
    'zh-CN',
    'ja',
    'en',
    'en',
  ])
  expect(withSivuWebLocale('https://site.example/?a=1&locale=en', 'ja')).toBe(
    'https://site.example/?a=1&locale=ja',
  )
  expect(getLink('feedback', 'zh')).toMatch(/\/feedback\?locale=zh-CN$/)
  expect(getLink('nothing')).toBe('')
})

test('a folder goes with its whole subtree', () => {
  const folder = (folderId: string, pid: string, level: number) => ({ folderId, pid, level }) as FolderRecord
  const list = [
    folder('grandchild', 'child', 2),
    folder('top', '', 0),
    folder('child', 'top', 1),
    folder('other', '', 0),
  ]
  const whole = removeFolder(list, 'top', true)
  expect(whole.data.map((one) => one.folderId)).toEqual(['other'])
  expect(whole.removeData.map((one) => one.folderId)).toEqual(['grandchild', 'top', 'child'])
  expect(whole.removeLevel).toBe(2)
  expect(removeFolder(list, 'other')).toMatchObject({ data: list, ids: new Set(), removeLevel: 0 })
})
