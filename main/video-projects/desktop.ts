// Holds the main window, which gets the task events, and the platform.
import type { GroupContext } from '../host'

let desktop: GroupContext | undefined

export const setDesktop = (context: GroupContext) => {
  desktop = context
}

export function hyperframesDesktop(): GroupContext {
  if (!desktop || desktop.window.isClosed) throw new Error('Main window is not available.')
  return desktop
}

export const hyperframesWindow = () => hyperframesDesktop().window
