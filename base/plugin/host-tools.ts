// Functions of the application that every plugin gets in its context, so that a package doesn't have to contain its
// own.
import type { ChildProcessWithoutNullStreams } from 'node:child_process'

export interface HostTools {
  /** The folder of one of the application's npm packages. Throws when it isn't installed. */
  resolveLibrary(name: string): string
  /** The interface language at this moment: "en", "zh", "zh_tw" or "ja". */
  getLanguage(): string
  /** Throws when text recognition is missing or fails. */
  recognizeImage(path: string, signal?: AbortSignal): Promise<RecognizedImage>
  /** Downloads into the model folder, and returns the file's path once it is complete. */
  downloadModel(entry: { value: string; downloadLink: string }, signal?: AbortSignal): Promise<string>
  aiServices: AiServices
  /** The program's whole process group is killed on abort, when it exits, and when the host ends or is killed. */
  startProcess(
    program: string,
    args: readonly string[],
    options?: ProcessOptions,
  ): ChildProcessWithoutNullStreams
  /** Resolves when the program has ended. Throws when it can't be started or the signal aborts. */
  runProcess(
    program: string,
    args: readonly string[],
    options?: ProcessOptions & { input?: string | Uint8Array },
  ): Promise<ProcessResult>
}

interface RecognizedImage {
  /** `boxes` are a line's corners in pixels: top left, top right, bottom right, bottom left. */
  textBoxes: { text: string; boxes: { x: number; y: number }[] }[]
}

/** The user's AI services. The host adds address, key and proxy; a plugin never sees a key. */
export interface AiServices {
  /** Returns the services that have an address and, if they need one, a key. */
  list(): Promise<AiService[]>
  /** `path` is added to the service's address, like "/audio/speech". */
  fetch(serviceId: string, path: `/${string}`, init?: ServiceRequestInit): Promise<Response>
  /** Returns the whole reply. The error of a refused request is a `ServiceRefusal` too. */
  complete(request: CompletionRequest, signal?: AbortSignal): Promise<string>
}

export interface AiService {
  id: string
  name: string
  /** Empty for a service that can't chat, such as a speech server. */
  chatModels: { id: string; name: string }[]
  /** Set for a service from a backup, which gets no text until the user has chosen it. */
  isRestored?: boolean
}

export interface ServiceRequestInit {
  method?: string
  headers?: Record<string, string>
  body?: string | FormData
  signal?: AbortSignal
}

export interface CompletionRequest {
  /** Default: the first service that can chat, and its first model. */
  serviceId?: string
  modelId?: string
  system?: string
  messages: { role: 'user' | 'assistant'; content: string }[]
  temperature?: number
}

export interface ServiceRefusal {
  status: number
  /** The unchanged "Retry-After" header. */
  retryAfter?: string
}

export interface ProcessOptions {
  /** Kills the program and all of its descendants. */
  signal?: AbortSignal
  cwd?: string
  env?: NodeJS.ProcessEnv
}

export interface ProcessResult {
  /** Null when the program was killed by `signal`. */
  code: number | null
  signal: NodeJS.Signals | null
  stdout: Buffer
  /** Only the end of the error output, because a damaged input can cause megabytes of warnings. */
  stderr: string
}
