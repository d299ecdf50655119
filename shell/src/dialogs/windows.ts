// The dialogs of Windows, through the PowerShell that comes with it. The scripts are fixed: what to show reaches
// them in the environment. They hold no double quotes, which would need care on a Windows command line.

import { dialogFailure, type RunProgram, startingPlace } from './program.ts'
import type { Dialogs, FileFilter } from './types.ts'

// The owner keeps the dialog in front of the application's window. Answers go out in Base64, since the console's
// character set may lack their letters.
const BEGIN = `
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName 'System.Windows.Forms', 'System.Drawing'
[System.Windows.Forms.Application]::EnableVisualStyles()
$request = ConvertFrom-Json $env:DIALOG_REQUEST
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
function Answer([string[]] $lines) {
  [Console]::Out.Write([Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($lines -join [char]10)))
}
`

/**
 * A cancel writes nothing and still ends with code 0, so empty output is what tells it apart from
 * a choice. The chosen paths are joined with line feeds, which Windows does not allow in file
 * names, so show can split them again.
 */
const OPEN_FILES = `${BEGIN}
$dialog = New-Object System.Windows.Forms.OpenFileDialog -Property @{
  Title = $request.title
  Filter = $request.filter
  InitialDirectory = $request.folder
  Multiselect = $request.multiple
}
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer $dialog.FileNames }
`

const OPEN_FOLDER = `${BEGIN}
$dialog = New-Object System.Windows.Forms.FolderBrowserDialog -Property @{
  Description = $request.title
  SelectedPath = $request.folder
}
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer $dialog.SelectedPath }
`

const SAVE_FILE = `${BEGIN}
$dialog = New-Object System.Windows.Forms.SaveFileDialog -Property @{
  Title = $request.title
  Filter = $request.filter
  InitialDirectory = $request.folder
  FileName = $request.name
}
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer $dialog.FileName }
`

// The system's own message box cannot rename its buttons.
const ASK = `${BEGIN}
$message = New-Object System.Windows.Forms.Label -Property @{
  Text = $request.message
  UseMnemonic = $false
  AutoSize = $true
  MaximumSize = New-Object System.Drawing.Size 480, 0
  Margin = New-Object System.Windows.Forms.Padding 4, 4, 4, 20
}
$ok = New-Object System.Windows.Forms.Button -Property @{ Text = $request.okLabel; DialogResult = 'OK' }
$cancel = New-Object System.Windows.Forms.Button -Property @{ Text = $request.cancelLabel; DialogResult = 'Cancel' }
$buttons = New-Object System.Windows.Forms.FlowLayoutPanel -Property @{
  WrapContents = $false
  AutoSize = $true
  AutoSizeMode = 'GrowAndShrink'
  Anchor = 'Right'
}
foreach ($button in $ok, $cancel) {
  $button.UseMnemonic = $false
  $button.AutoSize = $true
  $button.MinimumSize = New-Object System.Drawing.Size 88, 28
  $buttons.Controls.Add($button)
}
$rows = New-Object System.Windows.Forms.TableLayoutPanel -Property @{
  ColumnCount = 1
  AutoSize = $true
  AutoSizeMode = 'GrowAndShrink'
  Padding = New-Object System.Windows.Forms.Padding 12
}
$rows.Controls.Add($message)
$rows.Controls.Add($buttons)
$dialog = New-Object System.Windows.Forms.Form -Property @{
  Text = $request.title
  Font = [System.Drawing.SystemFonts]::MessageBoxFont
  StartPosition = 'CenterScreen'
  FormBorderStyle = 'FixedDialog'
  MinimizeBox = $false
  MaximizeBox = $false
  ShowInTaskbar = $false
  AutoSize = $true
  AutoSizeMode = 'GrowAndShrink'
  AcceptButton = $ok
  CancelButton = $cancel
}
$dialog.Controls.Add($rows)
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer 'OK' }
`

export function windowsDialogs(run: RunProgram): Dialogs {
  /** Returns the lines of the answer; none after a cancel. */
  async function show(script: string, request: Record<string, string | boolean>): Promise<string[]> {
    const environment = { DIALOG_REQUEST: JSON.stringify(request) }
    // -NoProfile keeps a user's profile from printing into the output, which must be pure Base64.
    // -STA gives the single-threaded apartment that Windows Forms file dialogs require.
    const ending = await run('powershell.exe', ['-NoProfile', '-STA', '-Command', script], environment)
    // With the preference 'Stop' a script error ends PowerShell with a code other than 0, while OK
    // and Cancel both end with 0.
    if (ending.code !== 0) throw dialogFailure('PowerShell', ending)
    const answer = Buffer.from(ending.output, 'base64').toString()
    // An empty string would split into one empty line, which ask would take for OK and open for a
    // chosen path.
    return answer === '' ? [] : answer.split('\n')
  }

  return {
    async open({ directory = false, multiple = false, filters, title = '', defaultPath }) {
      // Without an absolute default path no folder is known. The empty string keeps the property
      // in the request, where undefined would be dropped from the JSON.
      const { folder = '' } = await startingPlace(defaultPath)
      // Folders are picked one at a time: multiple and filters have no effect here.
      if (directory) return show(OPEN_FOLDER, { title, folder })
      return show(OPEN_FILES, { title, folder, multiple, filter: filterText(filters) })
    },

    async save({ filters, title = '', defaultPath }) {
      const { folder = '', name } = await startingPlace(defaultPath)
      const [path] = await show(SAVE_FILE, { title, folder, name, filter: filterText(filters) })
      return path ?? null
    },

    async ask({ title = '', ...question }) {
      // The script answers only for its OK button, so one line means true. Cancel, Escape and
      // closing the window yield no line, hence false. The rest of the question keeps the names
      // message, okLabel and cancelLabel, under which the script reads them.
      return (await show(ASK, { title, ...question })).length > 0
    },
  }
}

/**
 * Names and patterns alternate, parted by bars, as Windows Forms expects. A filter 'Books | all'
 * with pdf and epub becomes 'Books / all|*.pdf;*.epub'. A bar left in a name would shift the
 * pairs. No filters give an empty string.
 */
function filterText(filters: FileFilter[] = []): string {
  const entries = filters.map(({ name, extensions }) => {
    const patterns = extensions.map((extension) => (extension === '*' ? '*.*' : `*.${extension}`))
    return `${name.replaceAll('|', '/')}|${patterns.join(';')}`
  })
  return entries.join('|')
}
