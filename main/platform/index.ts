// The desktop as the host sees it. Nothing outside this folder knows which browser draws the windows, or which of the
// system's programs shows a dialog.

export * from './child-process'
export { addExtension } from './dialogs/file-extension'
export { claimInstance, type Instance } from './instance'
export { startPlatform } from './start'
export type { Platform, PlatformOptions } from './types'
export * from './types'
