import { type ProgramResult, type Run, run } from '../programs'
import type { Dialogs, FileDialog, FileFilter, MessageDialog } from '../types'
import { buttonsOf, pathsIn, placeOf, titleOf } from './options'

const ICONS = {
  info: 'dialog-information',
  warning: 'dialog-warning',
  error: 'dialog-error',
  question: 'dialog-question',
}

/** The dialogs of GTK desktops. Their file dialogs name the button themselves. */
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

  /** With its own two buttons the program could not tell "cancel" from a closed window, so all are extra ones. */
  async message(options: MessageDialog): Promise<number | undefined> {
    const buttons = buttonsOf(options)
    const labels = buttons.map((label) => label.replaceAll('_', '__')) // one alone marks the access key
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

/** 1 means cancelled, or an extra button. */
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

/** Patterns tell capitals from small letters; people don't. */
function pattern(extension: string): string {
  if (extension === '*') return '*'
  return `*.${extension.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`
}
