// Reads and writes the encrypted JSON files that hold credentials. They contain AES-256 as hexadecimal digits.
import { createCipheriv, createDecipheriv } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { putAside, replaceFile, settled } from '../store/json-file'
import { hostSettings } from './host-settings'

const ALGORITHM = 'aes-256-cbc'

export function encryptText(text: string): string {
  const { cipherKey, cipherVector } = hostSettings()
  const cipher = createCipheriv(ALGORITHM, cipherKey, cipherVector)
  return cipher.update(text, 'utf8', 'hex') + cipher.final('hex')
}

export function decryptText(digits: string): string {
  if (!/^([0-9a-f]{2})+$/i.test(digits)) throw new Error('The text is not enciphered')
  const { cipherKey, cipherVector } = hostSettings()
  const decipher = createDecipheriv(ALGORITHM, cipherKey, cipherVector)
  const bytes = Buffer.concat([decipher.update(digits, 'hex'), decipher.final()])
  // A damaged block becomes random bytes. They could still pass as JSON, with wrong credentials, but never as UTF-8.
  return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
}

/** Returns undefined when the file is missing. Throws when it can't be decrypted. */
export async function readEncryptedJson(path: string): Promise<unknown> {
  await settled(path)
  return await decipherFile(path)
}

/** If the present file can't be decrypted, a copy of it is kept, because the right key may be found later. */
export const writeEncryptedJson = (path: string, value: unknown): Promise<void> =>
  replaceFile(path, async () => {
    await decipherFile(path).catch(() => putAside(path))
    return encryptText(JSON.stringify(value, null, 2))
  })

async function decipherFile(path: string): Promise<unknown> {
  const digits = await readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error
  })
  return digits === undefined ? undefined : JSON.parse(decryptText(digits))
}
