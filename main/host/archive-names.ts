// Zip files from older Windows programs hold names in the encoding of that computer, without telling which one it is.
// On Linux 7-Zip writes the bytes of such names to the disk as they are, and Node.js then can't open the files.
import { isUtf8 } from 'node:buffer'
import { lstat, readdir, rename } from 'node:fs/promises'
import { ifMissing } from './store/file-stamp'

interface Entry {
  folder: Buffer
  name: Buffer
}

/** Gives unpacked files and folders readable names. The encoding is guessed from all names together. */
export async function makeNamesReadable(folder: string): Promise<void> {
  const entries = await findUnreadable(Buffer.from(folder))
  if (!entries.length) return
  const names = decodeNames(Buffer.concat(entries.flatMap(({ name }) => [name, LINE_END]))).split('\n')
  // What lies in a folder comes after it in the list, and has to be renamed before it.
  for (const [index, { folder, name }] of [...entries.entries()].reverse()) {
    const path = pathOf(folder, Buffer.from(names[index] as string))
    if (!(await lstat(path).catch(ifMissing))) await rename(pathOf(folder, name), path)
  }
}

const LINE_END = Buffer.from('\n')

async function findUnreadable(folder: Buffer): Promise<Entry[]> {
  const found: Entry[] = []
  for (const item of await readdir(folder, { withFileTypes: true, encoding: 'buffer' })) {
    if (!isUtf8(item.name)) found.push({ folder, name: item.name })
    if (item.isDirectory()) found.push(...(await findUnreadable(pathOf(folder, item.name))))
  }
  return found
}

const pathOf = (folder: Buffer, name: Buffer) => Buffer.concat([folder, Buffer.from('/'), name])

/**
 * Match one character outside ASCII, the first group a usual one. Names are too short to count frequent words, but each
 * encoding has its usual characters together.
 */
const CHARACTERS = {
  gbk: /([\xa1-\xa3\xb0-\xd7][\xa1-\xfe])|[\x81-\xfe][\x40-\xfe]|[\x80-\xff]/g,
  shift_jis: /([\x81-\x83\x88-\x97][\x40-\xfc])|[\x81-\x9f\xe0-\xfc][\x40-\xfc]|[\x80-\xff]/g,
  big5: /([\xa1-\xc6][\x40-\x7e\xa1-\xfe])|[\x81-\xfe][\x40-\xfe]|[\x80-\xff]/g,
}
const MIN_USUAL_SHARE = 0.5

/** What Western European systems have from 0x80. */
const WESTERN =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0'

function decodeNames(bytes: Buffer): string {
  const text = bytes.toString('latin1')
  const shares = Object.entries(CHARACTERS).map(([encoding, characters]) => {
    const found = [...text.matchAll(characters)]
    return { encoding, share: found.filter(([, usual]) => usual).length / found.length }
  })
  const likeliest = shares.reduce((best, one) => (one.share > best.share ? one : best))
  if (likeliest.share >= MIN_USUAL_SHARE) return new TextDecoder(likeliest.encoding).decode(bytes)
  return text.replace(/[\x80-\xff]/g, (byte) => WESTERN[byte.charCodeAt(0) - 0x80] as string)
}
