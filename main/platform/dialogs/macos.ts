/*
 * Shows dialogs by running JavaScript for Automation through osascript. A script is the prelude
 * plus one "ask" function: the prelude parses the options, calls "ask" and returns its result as
 * JSON, with null for a cancel. The methods name the options like the parameters of the system's
 * commands, so the scripts can pass them on almost unchanged.
 */
import { type Run, run } from '../programs'
import type { Dialogs, FileDialog, MessageDialog } from '../types'
import { buttonsOf, placeOf } from './options'

// The scripts are fixed; paths and texts reach them as one JSON argument.
const PRELUDE = `
function run([text]) {
  const options = JSON.parse(text)
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  app.activate()
  if (options.defaultLocation) options.defaultLocation = Path(options.defaultLocation)
  try {
    return JSON.stringify(ask(app, options))
  } catch (error) {
    if (error.errorNumber === -128) return 'null' // cancelled
    throw error
  }
}
`
/**
 * A single choice comes alone and several come as an array; concat makes a list of both. String
 * turns the path objects into text that fits into JSON.
 */
const OPEN = `
function ask(app, { directory, ...options }) {
  const chosen = directory ? app.chooseFolder(options) : app.chooseFile(options)
  return [].concat(chosen).map(String)
}`
const SAVE = `
function ask(app, options) {
  return String(app.chooseFileName(options))
}`
/**
 * The system reports the label of the pressed button, and indexOf turns it into a position. Of two
 * equal labels, the first is reported.
 */
const MESSAGE = `
function ask(app, { text, ...options }) {
  return options.buttons.indexOf(app.displayAlert(text, options).buttonReturned)
}`

const ALERTS = { info: 'informational', question: 'informational', warning: 'warning', error: 'critical' }

/** The dialogs of macOS. Their file dialogs ignore `buttonLabel`, and show all filters as one list of file types. */
export class MacDialogs implements Dialogs {
  readonly #run: Run

  constructor(runProgram: Run = run) {
    this.#run = runProgram
  }

  async open(options: FileDialog & { directory?: boolean; multiple?: boolean }): Promise<string[]> {
    const extensions = options.filters?.flatMap((filter) => filter.extensions) ?? []
    // One "*" in any filter lifts the restriction for all. An undefined ofType is dropped by
    // JSON.stringify, so the script never sees the key.
    const hasTypes = !options.directory && extensions.length > 0 && !extensions.includes('*')
    const chosen = await this.#ask<string[]>(OPEN, {
      directory: options.directory,
      withPrompt: options.title,
      defaultLocation: options.defaultPath && placeOf(options.defaultPath).folder,
      ofType: hasTypes ? extensions : undefined,
      multipleSelectionsAllowed: options.multiple,
    })
    return chosen ?? []
  }

  async save({ title, defaultPath }: FileDialog): Promise<string | undefined> {
    const place = defaultPath ? placeOf(defaultPath) : undefined
    const chosen = await this.#ask<string>(SAVE, {
      withPrompt: title,
      defaultLocation: place?.folder,
      defaultName: place?.name || undefined,
    })
    return chosen ?? undefined
  }

  async message(options: MessageDialog): Promise<number | undefined> {
    const pressed = await this.#ask<number>(MESSAGE, {
      text: options.message,
      message: options.detail,
      as: ALERTS[options.kind],
      buttons: buttonsOf(options),
    })
    // Only null becomes undefined here; 0 is the first button and must stay.
    return pressed ?? undefined
  }

  async #ask<T>(script: string, options: object): Promise<T | null> {
    // What follows the script reaches its run function as a list, whose first item is the JSON
    // text.
    const args = ['-l', 'JavaScript', '-e', PRELUDE + script, JSON.stringify(options)]
    const { code, output, errors } = await this.#run('osascript', args)
    // The prelude catches a cancel, which therefore ends with code 0. Any other code is a real
    // failure.
    if (code !== 0) throw new Error(`The dialog could not be shown: ${errors}`)
    return JSON.parse(output)
  }
}
