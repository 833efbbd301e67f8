/*
 * Checks what the dialogs of each system pass to their program or script and how they read its
 * reply. Most tests replace the runner by a function that records the call and returns a prepared
 * result, so no window opens and the tests for all systems run on any of them. The answers file
 * and the choice of the Linux program are tested through `createDialogs`, which environment
 * variables steer; those are stubbed and reset around each test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ProgramResult, Run } from '../programs'
import { StandInProgram } from '../testing/stand-in-program'
import type { Dialogs, MessageDialog } from '../types'
import { createDialogs } from './dialogs'
import { KDialog } from './kdialog'
import { MacDialogs } from './macos'
import { placeOf } from './options'
import { WindowsDialogs } from './windows'
import { Zenity } from './zenity'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sivu-dialogs-'))
})
afterEach(() => {
  rmSync(folder, { recursive: true })
  vi.unstubAllEnvs()
})

/**
 * The texts hold characters that are special somewhere: tags and `&` in markup, `_` and `&` as
 * marks of shortcut keys in labels, and a backslash before an `n`.
 */
const question: MessageDialog = {
  kind: 'warning',
  title: 'Delete',
  message: '<b>a_b</b> & C:\\new',
  detail: 'For ever.',
  buttons: ['Delete_it & go', 'Keep'],
}
/**
 * The bar separates the parts of a filter in zenity and on Windows, so it may not survive in a
 * name. The digit in `mp3` has no upper case.
 */
const filters = [
  { name: 'Books | more', extensions: ['pdf', 'mp3'] },
  { name: 'All', extensions: ['*'] },
]

describe('answers from a file', () => {
  // Replaces the whole file, so a test that adds an answer has to repeat the earlier ones.
  const answers = (...list: unknown[]) => writeFileSync(join(folder, 'answers.json'), JSON.stringify(list))
  let dialogs: Dialogs

  beforeEach(() => {
    vi.stubEnv('SIVU_DIALOGS', join(folder, 'answers.json'))
    dialogs = createDialogs()
  })

  it('are taken in order, later ones included', async () => {
    // `null` stands for a cancelled dialog: an empty list from `open`, `undefined` from the other
    // two. A single path is wrapped into a list for `open`.
    answers(null, '/a', ['/a', '/b'], null, '/c', 1, null)
    expect(await dialogs.open({})).toEqual([])
    expect(await dialogs.open({})).toEqual(['/a'])
    expect(await dialogs.open({})).toEqual(['/a', '/b'])
    expect(await dialogs.save({})).toBeUndefined()
    expect(await dialogs.save({})).toBe('/c')
    expect(await dialogs.message(question)).toBe(1)
    expect(await dialogs.message(question)).toBeUndefined()
    await expect(dialogs.save({ title: 'Export' })).rejects.toThrow('"Export" finds no answer left')

    // Seven answers are used up, and the call that failed took no place. The eighth entry is
    // therefore next, which also shows that the file is read again after a change.
    answers(null, '/a', ['/a', '/b'], null, '/c', 1, null, '/d')
    expect(await dialogs.save({})).toBe('/d')
  })

  it('get a missing extension, and replace no file without a question', async () => {
    writeFileSync(join(folder, 'taken.pdf'), '')
    // Only `book`, `Notes 1.2` and `taken` lack an extension; the `.2` must not pass for one.
    // `taken` becomes `taken.pdf`, which exists, so it gets a number. The name given in full
    // stays, as the user of a real dialog would have confirmed it, and so does `other.txt`,
    // although no filter lists it.
    const names = ['book', 'Notes 1.2', 'taken', 'taken.pdf', 'other.txt']
    answers(...names.map((name) => join(folder, name)), '/any')
    const saved: (string | undefined)[] = []
    for (const _ of names) saved.push(await dialogs.save({ filters }))
    expect(saved).toEqual(
      ['book.pdf', 'Notes 1.2.pdf', 'taken (2).pdf', 'taken.pdf', 'other.txt'].map((name) =>
        join(folder, name),
      ),
    )
    // The only filter left is `*`, which offers no extension to add.
    expect(await dialogs.save({ filters: filters.slice(1) })).toBe('/any')
  })

  it('must fit their dialog', async () => {
    // Each answer goes to the call at its position, and a refused one is used up too. The question
    // has two buttons, so 0 and 1 would fit and 2 is just outside.
    answers(1, ['/a'], 2)
    await expect(dialogs.open({})).rejects.toThrow("can't be answered with 1")
    await expect(dialogs.save({})).rejects.toThrow('can\'t be answered with ["/a"]')
    await expect(dialogs.message(question)).rejects.toThrow("can't be answered with 2")
  })
})

describe('on Linux', () => {
  it('the installed program is used', async () => {
    // `undefined` removes a variable for the test, here so that no answers file takes the place of
    // the program.
    vi.stubEnv('SIVU_DIALOGS', undefined)
    vi.stubEnv('XDG_CURRENT_DESKTOP', undefined)
    vi.stubEnv('DISPLAY', ':0')
    // The first name contains a line break. Chosen paths are absolute, so only a line break before
    // a slash may separate two of them.
    const zenity = new StandInProgram('zenity', { output: '/a\nb.pdf\n/c d.pdf\n' })
    const chosen = await createDialogs().open({ title: '$(touch x)', multiple: true })
    expect(chosen).toEqual(['/a\nb.pdf', '/c d.pdf'])
    // The title arrives as it was written; a shell would have run the command in it.
    expect(zenity.args).toEqual(['--file-selection', '--title=$(touch x)', '--multiple', '--separator=\n'])
    zenity.dispose()

    // The folder is empty, so no dialog program can be found on this path.
    vi.stubEnv('PATH', folder)
    await expect(createDialogs().open({})).rejects.toThrow('Please install')
    vi.stubEnv('DISPLAY', undefined)
    vi.stubEnv('WAYLAND_DISPLAY', undefined)
    await expect(createDialogs().open({})).rejects.toThrow('no display')
  })

  it('zenity gets its options and is understood', async () => {
    // zenity ends with 1 both for an extra button and for a closed window. Only the printed label
    // tells them apart, hence `Keep` gives index 1 and no output gives `undefined`.
    const { run, calls } = recorder(
      { output: `${folder}/new.pdf\n` },
      { output: 'Keep\n', code: 1 },
      { code: 1 },
    )
    const dialogs = new Zenity(run)
    expect(await dialogs.save({ defaultPath: join(folder, 'old.pdf'), filters })).toBe(`${folder}/new.pdf`)
    expect(await dialogs.message(question)).toBe(1)
    expect(await dialogs.message(question)).toBeUndefined()
    // The third call repeats the question, so two are enough. The patterns list both cases of each
    // letter, the underscore is doubled in the label only, and the text stays as it is because of
    // `--no-markup`.
    expect(calls.slice(0, 2)).toEqual([
      [
        'zenity',
        '--file-selection',
        '--title=Sivu',
        `--filename=${folder}/old.pdf`,
        '--file-filter=Books   more | *.[pP][dD][fF] *.[mM][pP]3',
        '--file-filter=All | *',
        '--save',
        '--confirm-overwrite',
      ],
      [
        'zenity',
        '--question',
        '--switch',
        '--no-markup',
        '--icon-name=dialog-warning',
        '--title=Delete',
        '--text=<b>a_b</b> & C:\\new\n\nFor ever.',
        '--extra-button=Delete__it & go',
        '--extra-button=Keep',
      ],
    ])
  })

  it('kdialog gets its options and is understood', async () => {
    // For a question, kdialog's exit code 1 means the second button and 2 a cancelled dialog. For
    // a choice of files, 1 is the cancellation.
    const { run, calls } = recorder({ output: '/b/new.pdf\n' }, { code: 1 }, { code: 2 }, { code: 1 })
    const dialogs = new KDialog(run)
    expect(await dialogs.open({ title: 'Books', defaultPath: folder, filters })).toEqual(['/b/new.pdf'])
    expect(await dialogs.message(question)).toBe(1)
    expect(await dialogs.message(question)).toBeUndefined()
    expect(await dialogs.open({ directory: true })).toEqual([])
    // The slash behind the folder marks it as a place to start in, not as a file to propose. The
    // message is escaped as markup, where `&#92;` leaves no `\n` in `C:\new`, while the label
    // needs its `&` doubled.
    expect(calls.slice(0, 2)).toEqual([
      [
        'kdialog',
        '--title',
        'Books',
        '--getopenfilename',
        `${folder}/`,
        'Books   more (*.pdf *.mp3)\nAll (*)',
      ],
      [
        'kdialog',
        '--title',
        'Delete',
        '--warningyesno',
        '<qt>&lt;b>a_b&lt;/b> &amp; C:&#92;new<br><br>For ever.</qt>',
        '--yes-label',
        'Delete_it && go',
        '--no-label',
        'Keep',
      ],
    ])
  })
})

/** The script runs here against a stand-in for the system's objects. */
describe('on macOS', () => {
  // The runner's first three arguments are skipped; the fourth is the script and the fifth the
  // JSON text with the options.
  const macDialogs = (application: Record<string, (...args: never[]) => unknown>) =>
    new MacDialogs(async (_program, [, , , script, text]) => {
      const Application = { currentApplication: () => ({ activate: () => {}, ...application }) }
      const answer = new Function('Application', 'Path', 'text', `${script}\nreturn run([text])`)
      return result({ output: answer(Application, (path: string) => ({ path }), text) })
    })

  it('files are chosen in the given folder', async () => {
    const seen: unknown[] = []
    const dialogs = macDialogs({
      chooseFile: (options) => {
        seen.push(options)
        return ['/a', '/b']
      },
      chooseFileName: (options) => {
        seen.push(options)
        return '/c'
      },
    })
    const books = { title: 'Books', defaultPath: folder, filters: filters.slice(0, 1), multiple: true }
    expect(await dialogs.open(books)).toEqual(['/a', '/b'])
    expect(await dialogs.save({ defaultPath: join(folder, 'a.pdf'), filters })).toBe('/c')
    const defaultLocation = { path: folder }
    // An existing folder is passed on whole, while the path of a file is split into a location and
    // a name. Without a title there is no prompt.
    expect(seen).toEqual([
      { withPrompt: 'Books', defaultLocation, ofType: ['pdf', 'mp3'], multipleSelectionsAllowed: true },
      { defaultLocation, defaultName: 'a.pdf' },
    ])
  })

  it('a pressed button and a cancelled dialog have different results', async () => {
    const cancel = () => {
      // The system reports a cancelled dialog as an error with this number, so the script has to
      // turn it into a result.
      throw Object.assign(new Error('User canceled.'), { errorNumber: -128 })
    }
    const dialogs = macDialogs({ displayAlert: () => ({ buttonReturned: 'Keep' }), chooseFolder: cancel })
    expect(await dialogs.message(question)).toBe(1)
    expect(await dialogs.open({ directory: true })).toEqual([])
  })
})

// The options travel as JSON beside the script, so a title like `$(x)` can't be run as PowerShell.
// The second call gets an empty list, which stands for a cancelled dialog.
it('on Windows texts are not part of the script', async () => {
  const calls: { script: string; options: object }[] = []
  const dialogs = new WindowsDialogs(async (script, text) => {
    calls.push({ script, options: JSON.parse(text) })
    return calls.length === 1 ? ['C:\\a.pdf'] : []
  })
  expect(await dialogs.save({ title: '$(x)', defaultPath: join(folder, 'a.pdf'), filters })).toBe('C:\\a.pdf')
  expect(await dialogs.message(question)).toBeUndefined()
  expect(calls[0]?.script).not.toContain('$(x)')
  expect(calls[0]?.options).toEqual({
    title: '$(x)',
    folder,
    name: 'a.pdf',
    filter: 'Books   more|*.pdf;*.mp3|All|*.*',
  })
})

// A slash would split the name into folders. The long title takes 3 bytes a character in UTF-8: 90
// of them and `.zip` make 274 bytes, above the 255 that many file systems allow, while 78 make
// 238. The extension has to survive the cut.
it.each([
  ['AC/DC live.srt', 'AC-DC live.srt'],
  [`${'長'.repeat(90)}.zip`, `${'長'.repeat(78)}.zip`],
])('the title %s is proposed as a valid name', (title, name) => {
  expect(placeOf(title)).toEqual({ folder: homedir(), name })
})

/**
 * The results are handed out in the order of the calls. A call beyond the list gets the defaults,
 * that is, a success without output.
 */
function recorder(...results: Partial<ProgramResult>[]) {
  const calls: string[][] = []
  const run: Run = async (program, args) => {
    calls.push([program, ...args])
    return result(results[calls.length - 1])
  }
  return { run, calls }
}

function result(parts: Partial<ProgramResult> = {}): ProgramResult {
  return { code: 0, output: '', errors: '', ...parts }
}
