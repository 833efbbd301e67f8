import { TranslationCancelledError } from '../../translation'

/** Work that ends with the abort. A plugin that doesn't stop would else keep the file locked until its reply, which is dropped. */
export const endAtOnce =
  <T>(signal: AbortSignal, work: () => Promise<T>) =>
  (): Promise<T> => {
    const aborted = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(new TranslationCancelledError()), { once: true })
    })
    return Promise.race([work(), aborted])
  }
