/*
 * Picks the dialogs that fit the running system and adds the one step they share: a path to save
 * to gets an extension. A filled SIVU_DIALOGS goes before the platform. macOS and Windows have one
 * implementation each, chosen once, while other systems choose between two programs at each call.
 */
import { isInstalled } from '../programs'
import type { Dialogs } from '../types'
import { completeFileName } from './file-extension'
import { KDialog } from './kdialog'
import { MacDialogs } from './macos'
import { ScriptedDialogs } from './scripted'
import { WindowsDialogs } from './windows'
import { Zenity } from './zenity'

export function createDialogs(): Dialogs {
  const system = createSystemDialogs()
  return {
    open: (options) => system.open(options),
    message: (options) => system.message(options),
    async save(options) {
      const path = await system.save(options)
      // A cancelled dialog gives undefined, which passes through unchanged. With "txt" first in
      // the filters, "plan" becomes "plan.txt".
      return path && completeFileName(path, options)
    },
  }
}

function createSystemDialogs(): Dialogs {
  const answers = process.env.SIVU_DIALOGS
  if (answers) return new ScriptedDialogs(answers)
  if (process.platform === 'darwin') return new MacDialogs()
  if (process.platform === 'win32') return new WindowsDialogs()
  // The async wrappers turn an error thrown by linuxDialogs into a rejected promise.
  return {
    open: async (options) => linuxDialogs().open(options),
    save: async (options) => linuxDialogs().save(options),
    message: async (options) => linuxDialogs().message(options),
  }
}

/** Looks for the programs at each dialog, so that a missing one can be installed without a restart. */
function linuxDialogs(): Dialogs {
  const { DISPLAY, WAYLAND_DISPLAY, XDG_CURRENT_DESKTOP } = process.env
  if (!DISPLAY && !WAYLAND_DISPLAY) throw new Error('There is no display to show a dialog on')

  const hasZenity = isInstalled('zenity')
  // Without zenity, kdialog serves on any desktop. On KDE without kdialog, zenity does.
  const prefersKde = XDG_CURRENT_DESKTOP?.includes('KDE') || !hasZenity
  if (prefersKde && isInstalled('kdialog')) return new KDialog()
  if (hasZenity) return new Zenity()
  throw new Error('Dialogs need the program "zenity" (or "kdialog" on KDE). Please install it.')
}
