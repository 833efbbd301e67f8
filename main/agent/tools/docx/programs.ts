// Finds and runs LibreOffice and Poppler. The user may have neither of them.
import { readProcessOutput } from '../../../host'

const PROBE_TIMEOUT_MS = 5000

class OptionalProgram {
  #found: string | undefined

  /** `label` names the program in the reply to the agent when it is missing. */
  constructor(
    readonly label: string,
    private readonly candidates: string[],
    private readonly versionFlag: string,
  ) {}

  /** Returns the command. Only a successful search is cached, because the user may install the program at any time. */
  async find(signal: AbortSignal): Promise<string | undefined> {
    for (const candidate of this.candidates) {
      if (this.#found) break
      const runs = await runLimited(candidate, [this.versionFlag], PROBE_TIMEOUT_MS, signal).then(
        () => true,
        () => false,
      )
      signal.throwIfAborted()
      if (runs) this.#found = candidate
    }
    return this.#found
  }
}

export const libreOffice = new OptionalProgram(
  'LibreOffice soffice',
  ['soffice', '/Applications/LibreOffice.app/Contents/MacOS/soffice'],
  '--version',
)

export const pdftoppm = new OptionalProgram('poppler pdftoppm', ['pdftoppm'], '-v')

/** Throws when the program fails, takes too long or the signal aborts. Its whole process group ends with it. */
export async function runLimited(command: string, args: string[], timeoutMs: number, signal: AbortSignal) {
  const timeout = AbortSignal.timeout(timeoutMs)
  try {
    await readProcessOutput(command, args, { signal: AbortSignal.any([signal, timeout]) })
  } catch (error) {
    if (!timeout.aborted) throw error
    throw new Error(`${command} timed out after ${timeoutMs}ms`, { cause: error })
  }
}
