/*
 * Shows dialogs through PowerShell scripts that use Windows Forms. The methods turn the options
 * into JSON, which the shared prelude parses from $text. A script writes the chosen paths or the
 * index of the pressed button, and writes nothing after a cancel, so an empty result means that
 * nothing was chosen.
 */
import { type RunPowerShell, runPowerShell } from '../system/powershell'
import type { Dialogs, FileDialog, FileFilter, MessageDialog } from '../types'
import { buttonsOf, placeOf } from './options'

// Without an owner that stays on top, the dialog would open behind our window.
const PRELUDE = `
  Add-Type -AssemblyName System.Windows.Forms, System.Drawing
  [Windows.Forms.Application]::EnableVisualStyles()
  $options = ConvertFrom-Json $text
  $owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
`
/**
 * Uses only the title and the folder; the name, the filter and the choice of several don't apply
 * to folders.
 */
const FOLDER = `${PRELUDE}
  $dialog = New-Object Windows.Forms.FolderBrowserDialog
  $dialog.Description = $options.title
  $dialog.SelectedPath = $options.folder
  if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.SelectedPath }`

/**
 * FileNames also holds the path when only one file may be chosen, so both cases give a list.
 */
const OPEN = `${PRELUDE}
  $dialog = New-Object Windows.Forms.OpenFileDialog
  $dialog.Title = $options.title
  $dialog.InitialDirectory = $options.folder
  $dialog.FileName = $options.name
  $dialog.Filter = $options.filter
  $dialog.Multiselect = $options.multiple
  if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileNames }`

/**
 * This dialog asks by default before it lets the user replace an existing file.
 */
const SAVE = `${PRELUDE}
  $dialog = New-Object Windows.Forms.SaveFileDialog
  $dialog.Title = $options.title
  $dialog.InitialDirectory = $options.folder
  $dialog.FileName = $options.name
  $dialog.Filter = $options.filter
  if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileName }`

// The system's message box has fixed button labels, so this form replaces it.
const MESSAGE = `${PRELUDE}
  $form = New-Object Windows.Forms.Form -Property @{
    Text = $options.title; TopMost = $true; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'
    MaximizeBox = $false; MinimizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'; Padding = 12
  }
  $iconName = $options.icon
  $rows = New-Object Windows.Forms.TableLayoutPanel -Property @{ AutoSize = $true; ColumnCount = 2 }
  $icon = New-Object Windows.Forms.PictureBox -Property @{
    Image = [Drawing.SystemIcons]::$iconName.ToBitmap(); SizeMode = 'AutoSize'
  }
  $label = New-Object Windows.Forms.Label -Property @{
    Text = $options.message; UseMnemonic = $false; AutoSize = $true; Margin = 8
    MaximumSize = New-Object Drawing.Size 480, 0
  }
  $bar = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true; Anchor = 'Right' }
  foreach ($caption in $options.buttons) {
    $button = New-Object Windows.Forms.Button -Property @{
      Text = $caption; UseMnemonic = $false; AutoSize = $true; Tag = $bar.Controls.Count
    }
    $button.Add_Click({ $form.Tag = $this.Tag; $form.Close() })
    $bar.Controls.Add($button)
  }
  $rows.Controls.Add($icon, 0, 0)
  $rows.Controls.Add($label, 1, 0)
  $rows.Controls.Add($bar, 1, 1)
  $form.Controls.Add($rows)
  [void]$form.ShowDialog()
  if ($null -ne $form.Tag) { $form.Tag }`

/**
 * The values are names of SystemIcons properties, which the message script looks up through
 * $iconName.
 */
const ICONS = { info: 'Information', question: 'Question', warning: 'Warning', error: 'Error' }

/** The dialogs of Windows. Their file dialogs ignore `buttonLabel`. */
export class WindowsDialogs implements Dialogs {
  readonly #run: RunPowerShell

  constructor(run: RunPowerShell = runPowerShell) {
    this.#run = run
  }

  async open(options: FileDialog & { directory?: boolean; multiple?: boolean }): Promise<string[]> {
    const script = options.directory ? FOLDER : OPEN
    // JSON.stringify would drop an undefined value, so the script gets an explicit false.
    return this.#run(script, JSON.stringify({ ...fileOptions(options), multiple: options.multiple ?? false }))
  }

  async save(options: FileDialog): Promise<string | undefined> {
    const [path] = await this.#run(SAVE, JSON.stringify(fileOptions(options)))
    return path
  }

  async message(options: MessageDialog): Promise<number | undefined> {
    const shown = {
      title: options.title,
      message: [options.message, options.detail].filter(Boolean).join('\n\n'),
      icon: ICONS[options.kind],
      buttons: buttonsOf(options),
    }
    // Each button carries its position in Tag, taken from the number of buttons added before it. A
    // click copies it to the form's Tag and closes the form. If the window is closed in another
    // way, that Tag stays null, nothing is written, and pressed is undefined.
    const [pressed] = await this.#run(MESSAGE, JSON.stringify(shown))
    // The index arrives as text, such as "0". The check comes first because Number(undefined)
    // would be NaN.
    return pressed === undefined ? undefined : Number(pressed)
  }
}

/**
 * Without a default path the folder and name are empty, and placeOf isn't asked, so the user's
 * home isn't forced on the dialog.
 */
function fileOptions({ title = '', defaultPath, filters = [] }: FileDialog) {
  const place = defaultPath ? placeOf(defaultPath) : { folder: '', name: '' }
  return { title, ...place, filter: filters.map(filterText).join('|') }
}

/**
 * Gives a label and its patterns, such as "Text|*.txt;*.md". The bar also separates one filter
 * from the next, so a bar within a name would shift the pairs and becomes a blank.
 */
function filterText({ name, extensions }: FileFilter): string {
  const patterns = extensions.map((extension) => (extension === '*' ? '*.*' : `*.${extension}`))
  return `${name.replaceAll('|', ' ')}|${patterns.join(';')}`
}
