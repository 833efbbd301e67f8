// Lets this process fail like one on a full disk: lists can still be created, but nothing can be written into them. The few
// bytes of a note or a line of the log, which are written synchronously, still fit.
import fs from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'

let isFull = false

export function setDiskFull(value: boolean) {
  isFull = value
}

const refuse = () => {
  throw Object.assign(new Error('ENOSPC: no space left on device, write'), {
    code: 'ENOSPC',
    syscall: 'write',
  })
}

const { writeFile, copyFile } = fs
fs.writeFile = async (file, data, options) => {
  if (!isFull) return writeFile(file, data, options)
  if (typeof file === 'string') await writeFile(file, '', options)
  refuse()
}
fs.copyFile = async (source, target, mode) => {
  if (!isFull) return copyFile(source, target, mode)
  await writeFile(target, '')
  refuse()
}
syncBuiltinESMExports()
