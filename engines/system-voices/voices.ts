// The voices of the running system. The build lists them in the manifest, and a job looks up its voice among them.
import { z } from 'zod'
import { translationLanguages } from '../../base/translation/languages'

export interface Voice {
  value: string
  engine: 'flite' | 'espeak' | 'say' | 'sapi'
  /** The name of the voice in its engine. */
  name: string
  /** A BCP 47 code with a region. */
  locale: string
  /** Empty if the system doesn't report it. */
  gender: '♂' | '♀' | ''
}

/** Runs a program and returns its output. */
type ReadOutput = (program: string, args: string[]) => Promise<string>

export async function listVoices(read: ReadOutput, platform = process.platform): Promise<Voice[]> {
  if (platform === 'darwin') return parseSayVoices(await read('say', ['-v', '?']))
  if (platform === 'win32') return parseSapiVoices(await read('powershell', powerShellArgs(LIST_SAPI_VOICES)))
  return linuxVoices
}

export const languageOf = ({ locale }: Voice): string => new Intl.Locale(locale).language

const flite = (name: string, locale: string, gender: Voice['gender']): Voice => ({
  value: `flite-${name}`,
  engine: 'flite',
  name,
  locale,
  gender,
})

/** With the plain name "cmn", eSpeak would spell Chinese out in English. */
const ESPEAK_NAMES: Record<string, string> = { zh: 'cmn-latn-pinyin', fr: 'fr-fr', pt: 'pt-br' }

const espeak = (code: string): Voice => ({
  value: `espeak-${code}`,
  engine: 'espeak',
  name: ESPEAK_NAMES[code] ?? code,
  locale: `${code}-${new Intl.Locale(code).maximize().region}`,
  gender: '♂',
})

/** Both kinds of written Chinese share one voice. eSpeak has no Tajik, and says "Chinese letter" for every kanji. */
const NO_OWN_ESPEAK_VOICE = ['zh_cn', 'zh_tw', 'yue', 'ko', 'ja', 'tg']

const linuxVoices: Voice[] = [
  flite('rms', 'en-US', '♂'),
  flite('awb', 'en-GB', '♂'),
  flite('slt', 'en-US', '♀'),
  ...['zh', 'yue', 'ko'].map(espeak),
  ...translationLanguages
    .map(({ code }) => code)
    .filter((code) => !NO_OWN_ESPEAK_VOICE.includes(code))
    .map(espeak),
]

/** This voice is not offered to users. It reads the Greek letters in scientific texts. */
export const greekVoice = espeak('el')

/** Parses lines such as "Eddy (German (Germany)) de_DE    # Hallo!". */
const parseSayVoices = (output: string): Voice[] =>
  [...output.matchAll(/^(.+?)\s+([a-z]{2,3})_([A-Z]{2}|\d{3})\s+#/gm)].map(
    ([, name = '', language, region]) => ({
      value: `say-${name}`,
      engine: 'say',
      name,
      locale: `${language}-${region}`,
      gender: '',
    }),
  )

export const powerShellArgs = (script: string) => [
  '-NoProfile',
  '-NonInteractive',
  '-Command',
  `$ErrorActionPreference = 'Stop'; Add-Type -AssemblyName System.Speech; $speaker = New-Object System.Speech.Synthesis.SpeechSynthesizer; ${script}`,
]

const LIST_SAPI_VOICES =
  '[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false; ConvertTo-Json @($speaker.GetInstalledVoices() | Where-Object Enabled | ForEach-Object { $_.VoiceInfo } | ForEach-Object { @{ name = $_.Name; locale = $_.Culture.Name; gender = $_.Gender.ToString() } })'

const sapiVoicesSchema = z.array(z.object({ name: z.string(), locale: z.string(), gender: z.string() }))
const SAPI_GENDERS: Record<string, Voice['gender']> = { Male: '♂', Female: '♀' }

const parseSapiVoices = (output: string): Voice[] =>
  sapiVoicesSchema.parse(JSON.parse(output)).map(({ name, locale, gender }) => ({
    value: `windows-${name}`,
    engine: 'sapi',
    name,
    locale,
    gender: SAPI_GENDERS[gender] ?? '',
  }))
