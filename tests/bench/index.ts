// Measures how fast the application is. Each figure stands beside a bare reference, which does the same with as little code
// as possible, on the same machine and in the same run.
// `npm run bench` takes the quick measurements, `npm run bench -- pdf scan` the named ones, whether quick or slow.
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { measureAgentTools } from './ai/agent-tools'
import { measureAgentTurns } from './ai/agent-turns'
import { measureChat } from './ai/chat'
import { measureRetrieval, measureTextbook } from './ai/retrieval'
import { measureArxiv } from './arxiv'
import { measureBackup } from './backup'
import { measureBooks } from './books/books'
import { measureReaders } from './books/readers'
import { measureEngines } from './engines'
import { type Figure, printFigure } from './figure'
import { measureIdle } from './idle'
import { measureImport } from './import'
import { measureLanguageChange } from './language'
import { measureLargeLibrary } from './large-library'
import { measureLearningRuns } from './learning/learning-runs'
import { measureLearningScreens } from './learning/learning-screens'
import { measureMedia } from './media/media'
import { measureMediaBurning } from './media/media-burning'
import { measureRecording } from './media/recording'
import { measurePdf } from './pdf/pdf'
import { measureMarks } from './pdf/pdf-marks'
import { measureMemory } from './pdf/pdf-memory'
import { measureScan } from './pdf/pdf-scan'
import { measurePlugins } from './plugins'
import { measureSpeech } from './speech'
import { measureStart } from './start'
import { measureSync } from './sync'
import { measureTranslation } from './translation'
import { measureTypesetting } from './typesetting'
import { measureVideo } from './video'
import { measureWire } from './wire'

/**
 * Turns the names on the command line into measurements and runs them one after the other,
 * printing the figures of each once it is done. Two tables map names to functions that take the
 * shared temporary folder and return figures. They are merged for the lookup, but only the first
 * supplies the names when none are given. An unknown name stops the program before the folder is
 * made, and the folder is removed even after a failed measurement.
 */
type Measure = (folder: string) => Promise<Figure[]>

const always: Record<string, Measure> = {
  start: measureStart,
  wire: measureWire,
  idle: measureIdle,
  import: measureImport,
  library: measureLargeLibrary,
  pdf: measurePdf,
  chat: measureChat,
  language: measureLanguageChange,
  retrieval: measureRetrieval,
}
const whenNamed: Record<string, Measure> = {
  // The parts run in turn, as parallel ones would slow each other down. The figures come back
  // together, so if the second part fails, those of the first are not printed either.
  agent: async (folder) => [...(await measureAgentTurns(folder)), ...(await measureAgentTools(folder))],
  'agent-tools': measureAgentTools,
  arxiv: measureArxiv,
  backup: measureBackup,
  scan: measureScan,
  marks: measureMarks,
  media: measureMedia,
  'media-burning': measureMediaBurning,
  memory: measureMemory,
  // Its second half can also be run alone, as `learning-runs`.
  learning: async (folder) => [
    ...(await measureLearningScreens(folder)),
    ...(await measureLearningRuns(folder)),
  ],
  'learning-runs': measureLearningRuns,
  plugins: measurePlugins,
  engines: measureEngines,
  translation: measureTranslation,
  sync: measureSync,
  typesetting: measureTypesetting,
  readers: measureReaders,
  books: measureBooks,
  textbook: measureTextbook,
  video: measureVideo,
  // The recording has no name of its own and is measured only here.
  speech: async (folder) => [...(await measureSpeech(folder)), ...(await measureRecording(folder))],
}

/**
 * A name in both tables would take its function from the second one, even in a run without names,
 * so the keys have to stay distinct.
 */
const all = { ...always, ...whenNamed }
/**
 * The first two arguments are Node.js and the script, so `-- pdf scan` leaves `['pdf', 'scan']`.
 */
const names = process.argv.slice(2)
const unknown = names.find((name) => !(name in all))
if (unknown) throw new Error(`There is no "${unknown}", only ${Object.keys(all).join(', ')}`)

// Has to be set before the first measurement, because a child process gets its environment when it
// is spawned.
process.env.SIVU_HEADLESS = '1'
const folder = mkdtempSync(join(tmpdir(), 'sivu-bench-'))
try {
  // Named measurements run in the order given, and a name given twice is measured twice.
  for (const name of names.length ? names : Object.keys(always))
    (await all[name]?.(folder))?.forEach(printFigure)
} finally {
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
}
