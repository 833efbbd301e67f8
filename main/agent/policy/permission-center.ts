/*
 * Parks a tool call as a promise until a response, the end of its session or a timeout settles it.
 * All three go through the same stored function, so the first one wins and later ones find no
 * entry.
 */
import { Emitter } from '../../../base/emitter'
import { createUuid } from '../../host'

export interface PermissionRequest {
  id: string
  sessionId: string
  toolName: string
  input: unknown
  reason: string
  createdAt: string
  expiresAt: string
}

export interface PermissionResponse {
  allow: boolean
  message?: string
}

/**
 * Holds tool calls that wait for the user's approval. No window can ask the user yet, so the policy never requests an
 * approval.
 */
export class PermissionCenter extends Emitter<{ request: PermissionRequest }> {
  readonly #pending = new Map<string, { sessionId: string; settle(response: PermissionResponse): void }>()

  requestPermission(
    call: Pick<PermissionRequest, 'sessionId' | 'toolName' | 'input' | 'reason'>,
    timeoutMs: number,
  ): Promise<PermissionResponse> {
    const id = createUuid()
    const now = Date.now()
    return new Promise((resolve) => {
      const settle = (response: PermissionResponse) => {
        clearTimeout(timer)
        this.#pending.delete(id)
        resolve(response)
      }
      // Node hands the object after the delay to `settle`, so silence counts as a refusal.
      const timer = setTimeout(settle, timeoutMs, { allow: false, message: 'Permission request timed out.' })
      // The entry is stored before the event goes out, so that a listener can respond at once.
      this.#pending.set(id, { sessionId: call.sessionId, settle })
      const createdAt = new Date(now).toISOString()
      this.emit('request', { id, ...call, createdAt, expiresAt: new Date(now + timeoutMs).toISOString() })
    })
  }

  /** Returns false when no such request is pending. */
  respond({ requestId, ...response }: PermissionResponse & { requestId: string }): boolean {
    const request = this.#pending.get(requestId)
    request?.settle(response)
    return request !== undefined
  }

  cancelSession(sessionId: string) {
    // `settle` deletes the entry that the loop is visiting, which the iterator of a Map allows.
    for (const request of this.#pending.values()) {
      if (request.sessionId === sessionId) request.settle({ allow: false, message: 'Session interrupted.' })
    }
  }
}
