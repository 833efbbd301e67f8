/*
 * Runs makeNamesReadable on real folders whose names are raw bytes of older Windows encodings.
 * Each case holds just one folder with one file, so the encoding has to be guessed from very few
 * characters.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { makeNamesReadable } from './archive-names'

/** In the encoding of the system that packed them, as 7-Zip leaves them on Linux. */
const packed = {
  Japanese: [['日本語', '第2章 表示.md'], '93fa967b8cea/91e6328fcd20955c8ea62e6d64'],
  'Japanese without kana': [['資料', '会議 議事録.pdf'], '8e9197bf/89ef8b6320 8b638e96985e2e706466'],
  'Simplified Chinese': [['中文', '重点笔记.md'], 'd6d0cec4/d6d8b5e3b1cabcc72e6d64'],
  'Traditional Chinese': [['文件', '重點筆記.md'], 'a4e5a5f3/adabc249b5a7b04f2e6d64'],
  Western: [['Über', 'Café.md'], '9a626572/436166822e6d64'],
} as const

// Only Linux takes any bytes as a file name; macOS and Windows expect Unicode.
test.runIf(process.platform === 'linux').each(Object.entries(packed))(
  'names of an archive that was packed on %s Windows can be read',
  async (_, [names, bytes]) => {
    const folder = mkdtempSync(join(tmpdir(), 'sivu-names-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    // The slash separates the folder from the file; the spaces only group the digits.
    const [outer, inner] = bytes.split('/').map((hex) => Buffer.from(hex.replaceAll(' ', ''), 'hex')) as [
      Buffer,
      Buffer,
    ]
    // Joined as bytes, because a string would be written to the disk as UTF-8.
    const outerPath = Buffer.concat([Buffer.from(`${folder}/`), outer])
    mkdirSync(outerPath)
    writeFileSync(Buffer.concat([outerPath, Buffer.from('/'), inner]), '')
    writeFileSync(join(folder, 'Grüße.md'), '')
    await makeNamesReadable(folder)
    expect(readdirSync(folder, { recursive: true }).sort()).toEqual(
      ['Grüße.md', names[0], join(...names)].sort(),
    )
  },
)
