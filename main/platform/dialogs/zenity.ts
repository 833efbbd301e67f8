import { type ProgramResult, type Run, run } from '../programs'
import type { Dialogs, FileDialog, FileFilter, MessageDialog } from '../types'
import { buttonsOf, pathsIn, placeOf, titleOf } from './options'

const ICONS = {
  info: 'dialog-information',
  warning: 'dialog-warning',
  error: 'dialog-error',
  question: 'dialog-question',
}

/** The dialogs of GTK desktops. Their file dialogs ignore `buttonLabel`. */
export class Zenity implements Dialogs {
  readonly #run: Run

  constructor(runProgram: Run = run) {
    this.#run = runProgram
  }

  async open(options: FileDialog & { directory?: boolean; multiple?: boolean }): Promise<string[]> {
    const args = fileArguments(options)
    if (options.directory) args.push('--directory')
    if (options.multiple) args.push('--multiple', '--separator=\n')
    return pathsIn(await this.#ask(args))
  }

  async save(options: FileDialog): Promise<string | undefined> {
    const args = [...fileArguments(options), '--save', '--confirm-overwrite']
    return pathsIn(await this.#ask(args))[0]
  }

  /** Uses only extra buttons, because the program reports its own "cancel" button like a closed window. */
  async message(options: MessageDialog): Promise<number | undefined> {
    const buttons = buttonsOf(options)
    const labels = buttons.map((label) => label.replaceAll('_', '__')) // A single underscore marks the access key.
    const pressed = await this.#ask([
      '--question',
      '--switch',
      '--no-markup',
      `--icon-name=${ICONS[options.kind]}`,
      `--title=${titleOf(options)}`,
      `--text=${[options.message, options.detail].filter(Boolean).join('\n\n')}`,
      ...labels.map((label) => `--extra-button=${label}`),
    ])
    const index = labels.indexOf(pressed.replace(/\n$/, ''))
    return index === -1 ? undefined : index
  }

  async #ask(args: string[]): Promise<string> {
    const result = await this.#run('zenity', args)
    if (isFailure(result)) throw new Error(`The dialog could not be shown: ${result.errors}`)
    return result.output
  }
}

/** Code 1 means that the dialog was cancelled, or that an extra button was pressed. */
function isFailure({ code }: ProgramResult): boolean {
  return code !== 0 && code !== 1
}

function fileArguments({ title, defaultPath, filters = [] }: FileDialog): string[] {
  const args = ['--file-selection', `--title=${titleOf({ title })}`]
  if (defaultPath) {
    const { folder, name } = placeOf(defaultPath)
    args.push(`--filename=${folder}/${name}`)
  }
  return [...args, ...filters.map((filter) => `--file-filter=${filterText(filter)}`)]
}

function filterText({ name, extensions }: FileFilter): string {
  return `${name.replaceAll('|', ' ')} | ${extensions.map(pattern).join(' ')}`
}

/** The program's patterns are case-sensitive, so each letter matches in both cases. */
function pattern(extension: string): string {
  if (extension === '*') return '*'
  return `*.${extension.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`
}
