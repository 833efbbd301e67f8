// Runs the system's speech programs to write a spoken text into a file.
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Job } from '../common/jobs'
import { type Program, requireProgram, runProgram } from '../common/programs'
import { toAscii } from './speakable-text'
import { powerShellArgs, type Voice } from './voices'

export const FLITE: Program = { name: 'Flite', command: 'flite', licence: 'BSD', debianPackages: 'flite' }

export const ESPEAK: Program = {
  name: 'eSpeak NG',
  command: 'espeak-ng',
  licence: 'GPL-3.0-or-later',
  debianPackages: 'espeak-ng',
}

/**
 * Voice name, output path and text come from the JSON in text.txt, so none of them needs quoting
 * in the script. The relative file name requires that PowerShell runs in the job's folder.
 */
const SPEAK_SAPI =
  '$job = Get-Content -Raw -Encoding UTF8 text.txt | ConvertFrom-Json; $speaker.SelectVoice($job.name); $speaker.SetOutputToWaveFile($job.path); $speaker.Speak($job.text); $speaker.Dispose()'

/**
 * Hands the text over in a file and lets the engine of the voice write the sound to `path`. Every
 * call overwrites the same text.txt, so the calls of one job must follow one another.
 */
export async function speakWith(job: Job, { engine, name }: Voice, text: string, path: string) {
  const file = join(job.folder, 'text.txt')
  // For Flite and eSpeak the arguments await `requireProgram` first, so nothing is written if that
  // throws.
  const run = async (program: string, args: string[], content: string) => {
    await writeFile(file, content)
    await runProgram(job, program, args)
  }
  switch (engine) {
    case 'flite':
      return run(await requireProgram(FLITE), ['-voice', name, '-f', file, '-o', path], toAscii(text))
    case 'espeak':
      return run(
        await requireProgram(ESPEAK),
        ['-v', name, '-b', '1', '-f', file, '-w', path],
        noCommands(text),
      )
    case 'say':
      return run('say', ['-v', name, '-f', file, '--data-format=LEI16@22050', '-o', path], noCommands(text))
    case 'sapi':
      return run('powershell', powerShellArgs(SPEAK_SAPI), JSON.stringify({ name, path, text }))
  }
}

/** Removes what the programs would read as commands: "[[…]]" in both of them, and control characters in eSpeak. */
const noCommands = (text: string) => text.replace(/\[{2,}|\]{2,}|[^\P{Cc}\n]/gu, ' ')
