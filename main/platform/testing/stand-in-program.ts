import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

/**
 * A fake program, first on the search path until it is disposed. Records its arguments and input, and prints `output`.
 */
export class StandInProgram {
  readonly #folder = mkdtempSync(join(tmpdir(), 'sivu-program-'))
  readonly #path = process.env.PATH

  constructor(name: string, { output = '', code = 0 } = {}) {
    writeFileSync(join(this.#folder, 'output'), output)
    const script = `#!/bin/sh
cd '${this.#folder}'
printf '%s\\0' "$@" > arguments
cat > input
cat output
exit ${code}
`
    writeFileSync(join(this.#folder, name), script)
    chmodSync(join(this.#folder, name), 0o755)
    process.env.PATH = `${this.#folder}${delimiter}${this.#path}`
  }

  get args(): string[] {
    return this.#read('arguments').split('\0').slice(0, -1)
  }

  get input(): string {
    return this.#read('input')
  }

  dispose() {
    process.env.PATH = this.#path
    rmSync(this.#folder, { recursive: true })
  }

  #read(name: string): string {
    return readFileSync(join(this.#folder, name), 'utf8')
  }
}
