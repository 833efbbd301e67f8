// The PDF engine as the host sees it. It occupies about 100 MB, which its thread gives back when no more documents come.

import { access } from 'node:fs/promises'
import { hostProgramPath } from '../../host'
import { Thread } from '../disk/thread'

export interface PdfContent {
  pagesCount: number
  /** The document's information dictionary. */
  info: Record<string, unknown>
  /** Its XMP metadata by qualified name. */
  metadata: Record<string, unknown> | null
  /** The text of each page, when it was asked for. */
  pages: string[]
}

export class PdfEngineError extends Error {
  /** As the engine names it, or "MissingPdfRuntime". */
  override readonly name: string

  constructor(name: string, message: string, options?: ErrorOptions) {
    super(message, options)
    this.name = name
  }
}

export class PdfEngine {
  readonly #thread = new Thread(hostProgramPath('pdf-thread'))

  async read(path: string, { withText }: { withText: boolean }): Promise<PdfContent> {
    await access(path) // the engine's own message for a missing file speaks of a server
    return this.#thread.ask<PdfContent>({ path, withText }).catch((cause: NodeJS.ErrnoException) => {
      throw cause.code === 'ERR_MODULE_NOT_FOUND'
        ? new PdfEngineError('MissingPdfRuntime', 'The legacy PDF runtime was not found', { cause })
        : new PdfEngineError(cause.name, cause.message, { cause })
    })
  }
}
