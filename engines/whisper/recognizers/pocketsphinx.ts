/*
 * Recognizes English speech by running PocketSphinx once for each piece of sound. Language and
 * program are checked before a recognizer is handed out, so its caller learns of both problems
 * before any sound is processed. Each piece then goes through a raw file in the job's folder, and
 * the words with their times are read from the program's output. All pieces of a job share that
 * file, so one must be finished before the next begins.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { EngineError } from '../../common/errors'
import type { Job } from '../../common/jobs'
import { installAdvice, type Program, requireProgram, runProgram } from '../../common/programs'
import type { TimedText } from '../../common/segment'
import { type Recognizer, SHORT_PIECE_MS } from './recognizer'

export const POCKETSPHINX: Program = {
  name: 'PocketSphinx',
  command: 'pocketsphinx_continuous',
  licence: 'BSD-2-Clause',
  debianPackages: 'pocketsphinx pocketsphinx-en-us',
}

/** The reported end of a word is the start of its last frame. */
const FRAME_MS = 10

export async function startPocketSphinx(job: Job, language = 'en'): Promise<Recognizer> {
  // A missing language counts as English, so nothing is detected here.
  if (language !== 'en') throw new EngineError(englishOnly)
  const program = await requireProgram(POCKETSPHINX)
  const path = join(job.folder, 'piece.raw')
  return {
    unit: 'word',
    maxPieceMs: SHORT_PIECE_MS,
    async recognize(samples) {
      await writeFile(path, samples)
      const { stdout } = await runProgram(job, program, ['-infile', path, '-time', 'yes']).catch((error) => {
        // The program can be installed without its acoustic model, which is a Debian package of
        // its own. Then the user gets the advice for installing both; other errors pass unchanged.
        const lacksModel = /Acoustic model definition is not specified/.test(String(error.cause))
        throw lacksModel ? new EngineError(installAdvice(POCKETSPHINX), { cause: error }) : error
      })
      return parseWords(String(stdout))
    },
  }
}

/** Parses lines such as "was(2) 0.330 0.540 0.9998". Silences are in angle brackets, noises in square ones. */
const parseWords = (output: string): TimedText[] =>
  [...output.matchAll(/^([^\s<[(]+)(?:\(\d+\))? (\d+\.\d+) (\d+\.\d+) \S+\r?$/gm)].map(
    ([, text = '', from, to]) => ({
      from: Number(from) * 1000,
      to: Number(to) * 1000 + FRAME_MS,
      text,
    }),
  )

const englishOnly = {
  en: 'PocketSphinx knows only English; for other languages download a Whisper model or add a model of your AI service.',
  zh: 'PocketSphinx 只能识别英语；其他语言请下载 Whisper 模型，或添加 AI 服务的模型。',
  zh_tw: 'PocketSphinx 只能辨識英語；其他語言請下載 Whisper 模型，或新增 AI 服務的模型。',
  ja: 'PocketSphinx は英語にしか対応していません。ほかの言語には、Whisper モデルをダウンロードするか、AI サービスのモデルを追加してください。',
}
