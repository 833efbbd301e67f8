// Every error that the window can explain, with its message for the log and for callers who compare messages. What the
// user reads stands in `ui/common/errors/error-texts.ts`.

export const errorMessages = {
  // System
  diskFull: () => 'The disk is full',

  // Library
  archiveDamaged: () => 'The archive is damaged, or locked with a password',
  archiveNotUnpacked: () => 'The archive could not be unpacked',
  backupFolderMissing: ({ path }: { path: string }) => `The backup folder is missing: ${path}`,
  /** As on a drive that is not plugged in. */
  libraryMissing: ({ path }: { path: string }) => `The library folder is missing: ${path}`,

  // Plugins
  modelDownloadFailed: () => 'The model was not downloaded',
}

type Messages = typeof errorMessages

export type ErrorCode = keyof Messages

/** What each code's texts are filled with; nothing for most. */
export type ErrorValues = {
  [Code in ErrorCode]: Messages[Code] extends () => string
    ? Record<string, never>
    : Parameters<Messages[Code]>[0]
}
