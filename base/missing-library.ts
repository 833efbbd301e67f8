// A library whose folder is gone, as on an unplugged drive. Only the message of an error crosses the bridge, so the
// window recognises this one by its beginning.

const PREFIX = 'The library folder is missing: '

export const missingLibraryError = (library: string) => new Error(PREFIX + library)

/** The folder that is missing; undefined for any other error. */
export const missingLibraryOf = (error: Error | undefined): string | undefined =>
  error?.message.startsWith(PREFIX) ? error.message.slice(PREFIX.length) : undefined
