/*
 * Shows dialogs by running kdialog with arguments made from the options, and reads the answer from
 * its exit code and output. Open and save share one method that turns a cancelled dialog into an
 * empty list. A message needs no output, because the exit code itself names the button.
 */
import { type Run, run } from '../programs'
import type { Dialogs, FileDialog, FileFilter, MessageDialog } from '../types'
import { buttonsOf, pathsIn, placeOf, titleOf } from './options'

/** The dialogs of KDE. Their file dialogs ignore `buttonLabel`. */
export class KDialog implements Dialogs {
  readonly #run: Run

  constructor(runProgram: Run = run) {
    this.#run = runProgram
  }

  async open(options: FileDialog & { directory?: boolean; multiple?: boolean }): Promise<string[]> {
    // With --separate-output the paths come one per line, the form that pathsIn splits.
    const several = options.multiple ? ['--multiple', '--separate-output'] : []
    const what = options.directory
      ? ['--getexistingdirectory', startOf(options)]
      : [...several, '--getopenfilename', startOf(options), filterText(options.filters)]
    return this.#askForPaths(['--title', titleOf(options), ...what])
  }

  async save(options: FileDialog): Promise<string | undefined> {
    const what = ['--getsavefilename', startOf(options), filterText(options.filters)]
    // The list is empty after a cancel, so path is then undefined.
    const [path] = await this.#askForPaths(['--title', titleOf(options), ...what])
    return path
  }

  /** With three buttons, a closed window counts as the last one, because the program returns the same code. */
  async message(options: MessageDialog): Promise<number | undefined> {
    const buttons = buttonsOf(options)
    const args = ['--title', titleOf(options), ...messageArguments(options, buttons)]
    const { code, errors } = await this.#run('kdialog', args)
    if (code > 2) throw new Error(`The dialog could not be shown: ${errors}`)
    // The code is the index of the pressed button: 0 for yes, 1 for no, 2 for cancel. With two
    // buttons, a code of 2 is past the end and gives undefined.
    return code < buttons.length ? code : undefined
  }

  async #askForPaths(args: string[]): Promise<string[]> {
    const { code, output, errors } = await this.#run('kdialog', args)
    if (code > 1) throw new Error(`The dialog could not be shown: ${errors}`)
    return code === 0 ? pathsIn(output) : []
  }
}

function messageArguments({ kind, message, detail }: MessageDialog, buttons: string[]): string[] {
  const text = asRichText([message, detail].filter(Boolean).join('\n\n'))
  // A single "&" would mark an access key, so "Save & quit" is passed as "Save && quit".
  const [first = '', second = '', third = ''] = buttons.map((label) => label.replaceAll('&', '&&'))
  const isSerious = kind === 'warning' || kind === 'error'
  if (buttons.length === 1) {
    const box = { info: '--msgbox', question: '--msgbox', warning: '--sorry', error: '--error' }[kind]
    return [box, text, '--ok-label', first]
  }
  const labels = ['--yes-label', first, '--no-label', second]
  if (buttons.length === 2) return [isSerious ? '--warningyesno' : '--yesno', text, ...labels]
  return [isSerious ? '--warningyesnocancel' : '--yesnocancel', text, ...labels, '--cancel-label', third]
}

/** The program guesses whether a text is HTML, and shows "\n" as a line break. Escaped HTML is shown as it is. */
function asRichText(text: string): string {
  // The ampersand has to go first, or it would escape the entities made by the later steps, and
  // "<" would end as "&amp;lt;". Line breaks become tags only afterwards, so that those tags
  // aren't escaped.
  const escaped = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\\', '&#92;')
  return `<qt>${escaped.replaceAll('\n', '<br>')}</qt>`
}

function startOf({ defaultPath = '' }: FileDialog): string {
  const { folder, name } = placeOf(defaultPath)
  // For a folder the name is empty and the result ends with a slash: "/tmp" gives "/tmp/".
  return `${folder}/${name}`
}

function filterText(filters: FileFilter[] = []): string {
  const patterns = (extensions: string[]) =>
    extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`))
  // Makes one line per filter, such as "Text (*.txt *.md)". Bars, brackets and line breaks belong
  // to this format, so in a name they become blanks.
  return filters
    .map(({ name, extensions }) => `${name.replace(/[|()\n]/g, ' ')} (${patterns(extensions).join(' ')})`)
    .join('\n')
}
