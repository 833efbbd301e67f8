/*
 * Speaks with the voices installed on this computer. A speaker is chosen once per request, and its
 * plan then cuts a text into pieces that each carry their own voice and a function to speak them.
 */
import type { PluginContext } from '../../base/plugin/context'
import { defineEngine } from '../common/engine'
import { describeProgram, type EngineStatus } from '../common/engine-status'
import { EngineError } from '../common/errors'
import { runProgram } from '../common/programs'
import { type ChooseSpeaker, speechOperations } from '../common/speech/operations'
import { cutIntoPieces } from '../common/speech/text-pieces'
import { ESPEAK, FLITE, speakWith } from './programs'
import { splitByScript } from './script-runs'
import { withoutSeparators, withPlainLetters } from './speakable-text'
import { greekVoice, languageOf, listVoices } from './voices'

/** About a minute of speech. Shorter pieces need less memory and show the progress in smaller steps. */
const MAX_PIECE_CHARS = 1000

const chooseSpeaker: ChooseSpeaker = async (job, request) => {
  const voices = await listVoices(async (program, args) =>
    String((await runProgram(job, program, args)).stdout),
  )
  // The voice is checked here, since Flite would replace an unknown one by another voice without an error.
  const chosen = request.voice
    ? voices.find(({ value }) => value === request.voice)
    : (voices.find((voice) => languageOf(voice) === request.language) ?? voices[0])
  // Reached for an unknown name, and also when the computer has no voices at all.
  if (!chosen) throw new EngineError(unknownVoice(request.voice ?? ''))
  // The Greek voice only helps with runs of text on Linux. It is added after the choice, so it
  // doesn't become the default.
  const helpers = process.platform === 'linux' ? [...voices, greekVoice] : voices
  return {
    identity: chosen.value,
    // The text is cleaned before it is split by script, and each run is cut on its own, so a piece
    // never mixes two voices.
    plan: (text) =>
      splitByScript(withPlainLetters(withoutSeparators(text)), chosen, helpers).flatMap((run) =>
        cutIntoPieces(run.text, MAX_PIECE_CHARS).map((piece) => ({
          text: piece,
          // Nothing is spoken while planning; the program runs when this is called with a path.
          speak: (path) => speakWith(job, run.voice, piece, path),
        })),
      ),
  }
}

async function describeEngines(context: PluginContext): Promise<EngineStatus[]> {
  // The voices of macOS and Windows belong to the system, so no program is asked for its version.
  if (process.platform === 'darwin') return [{ name: 'say', version: '', licence: 'macOS' }]
  if (process.platform === 'win32') return [{ name: 'System.Speech', version: '', licence: 'Windows' }]
  return Promise.all([FLITE, ESPEAK].map((program) => describeProgram(context, program)))
}

export const getInstance = defineEngine({ ...speechOperations(chooseSpeaker), describeEngines })

const unknownVoice = (voice: string) => ({
  en: `This computer has no voice "${voice}"; choose one from the list.`,
  zh: `本机没有“${voice}”这个声音，请从列表中选择。`,
  zh_tw: `這台電腦沒有「${voice}」這個聲音，請從清單中選擇。`,
  ja: `このコンピューターに「${voice}」という音声はありません。一覧から選んでください。`,
})
