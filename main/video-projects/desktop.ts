// The main window, which gets the task events, and the platform that draws it.
import type { GroupContext } from '../host'

let desktop: GroupContext | undefined

export const rememberDesktop = (context: GroupContext) => {
  desktop = context
}

export function hyperframesDesktop(): GroupContext {
  if (!desktop || desktop.window.isClosed) throw new Error('Main window is not available.')
  return desktop
}

export const hyperframesWindow = () => hyperframesDesktop().window
