import type { ChildProcess } from 'node:child_process'

/** Resolves when the application says that its window can be used. */
export function whenReady({ stdout }: ChildProcess): Promise<void> {
  return new Promise((resolve) => {
    stdout?.on('data', (text) => String(text).includes('Sivu is ready') && resolve())
  })
}
