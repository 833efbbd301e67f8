// The fonts of the composition page. When it renders, the video tool loads a font without a rule in the page from a
// public server, or replaces it by another one. The video would then differ from the checked preview.
import type { TemplateId } from './templates'

interface Face {
  /** The system's own font, which is used where it is installed. */
  local?: string
  weight: string
  /** The path in `node_modules`, with "*" in place of the script's name. */
  file: string
  /** Makes the lines as high as in the font that this one replaces. */
  metrics?: string
}

const inter: Face[] = [
  { weight: '100 900', file: '@fontsource-variable/inter/files/inter-*-wght-normal.woff2' },
]
const charis = (weight: number): string => `@fontsource/charis-sil/files/charis-sil-*-${weight}-normal.woff2`
const jetbrains = (weight: number): string =>
  `@fontsource/jetbrains-mono/files/jetbrains-mono-*-${weight}-normal.woff2`

const GEORGIA_METRICS = 'ascent-override: 92%; descent-override: 22%; line-gap-override: 0%;'

const families = {
  Inter: inter,
  Helvetica: inter,
  Georgia: [
    { local: 'Georgia', weight: '400', file: charis(400), metrics: GEORGIA_METRICS },
    { local: 'Georgia Bold', weight: '700', file: charis(700), metrics: GEORGIA_METRICS },
  ],
  Impact: [
    {
      local: 'Impact',
      weight: '400',
      file: '@fontsource/anton/files/anton-*-400-normal.woff2',
      metrics: 'ascent-override: 101%; descent-override: 21%; line-gap-override: 0%;',
    },
  ],
  'SFMono-Regular': [
    { local: 'SFMono-Regular', weight: '400', file: jetbrains(400) },
    { local: 'SFMono-Bold', weight: '700', file: jetbrains(700) },
  ],
  Consolas: [
    { local: 'Consolas', weight: '400', file: jetbrains(400) },
    { local: 'Consolas Bold', weight: '700', file: jetbrains(700) },
  ],
} satisfies Record<string, Face[]>

type Family = keyof typeof families

/** All templates use Georgia for quotation marks. */
const everywhere: Family[] = ['Inter', 'Georgia']

const moreOf: Partial<Record<TemplateId, Family[]>> = {
  'swiss-grid': ['Helvetica'],
  zentrice: ['Helvetica'],
  'kinetic-type': ['Impact'],
  'play-mode': ['SFMono-Regular', 'Consolas'],
}

const facesOf = (id: TemplateId) =>
  [...everywhere, ...(moreOf[id] ?? [])].flatMap((family) =>
    families[family].map((face: Face) => ({ family, ...face })),
  )

/** The character ranges into which the packages divide their fonts. */
const SCRIPTS = {
  latin: 'U+0000-00FF, U+0131, U+0152-0153, U+02BB-02BC, U+02C6, U+02DA, U+02DC, U+2000-206F, U+20AC, U+2122',
  'latin-ext': 'U+0100-0130, U+0132-0151, U+0154-02BA, U+1E00-1E9F, U+1EF2-1EFF, U+20A0-20AB, U+20AD-20C0',
}

const filesOf = ({ file }: Face) => Object.keys(SCRIPTS).map((script) => file.replace('*', script))

/** Returns the package files that the page needs. */
export const fontFiles = (id: TemplateId): string[] => [...new Set(facesOf(id).flatMap(filesOf))]

/** `addressOf` returns a file's address in the page. */
export const fontFaceRules = (id: TemplateId, addressOf: (file: string) => string): string =>
  facesOf(id)
    .flatMap(({ family, local, weight, file, metrics = '' }) =>
      Object.entries(SCRIPTS).map(([script, range]) => {
        const address = `url("${addressOf(file.replace('*', script))}") format("woff2")`
        return `@font-face {
  font-family: ${family};
  font-weight: ${weight};
  font-display: block;
  ${metrics}
  src: ${local ? `local("${local}"), ` : ''}${address};
  unicode-range: ${range};
}`
      }),
    )
    .join('\n')
