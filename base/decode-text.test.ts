import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { decodeText } from './decode-text'

const SIMPLIFIED = '这是一个用来测试的文件。\n第二行：你好，世界！'
const TRADITIONAL = '這是一個用來測試的檔案。\n第二行：你好，世界！'
const JAPANESE = 'これはテストです。\n日本語の文章を読みます。'

test.each([
  ['utf-8', SIMPLIFIED],
  ['gb18030', SIMPLIFIED],
  ['gb18030', '你好'],
  ['big5', TRADITIONAL],
  ['shift_jis', JAPANESE],
  ['euc-jp', JAPANESE],
  ['euc-kr', '이것은 시험용 파일입니다. 안녕하세요.'],
  ['cp1251', 'Это проверка кодировки.'],
  ['cp1252', 'Der Käse kommt später – déjà vu.'],
  ['cp1252', '½ cup'],
  ['cp1252', 'café'],
  ['cp1252', `${'x'.repeat(200_000)} Käse`],
  ['utf-8', 'café \ufffd'],
  ['utf-16le', 'Plain text'],
  ['utf-16', SIMPLIFIED],
])('%s: %j', (encoding, text) => {
  const bytes = execFileSync('iconv', ['-f', 'utf-8', '-t', encoding], { input: text })
  expect(decodeText(bytes)).toBe(text)
})

test('one damaged character changes nothing for the others, and a program is no text', () => {
  const bytes = new TextEncoder().encode(`${SIMPLIFIED}${'\ufffd'.repeat(20)}`)
  expect(decodeText(bytes.slice(1))).toContain('测试的文件。')
  expect(() => decodeText(new Uint8Array(1000).fill(200, 0, 500))).toThrow('no text')
})
