// The tasks page with a long list, and queueing many files at once.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import { fixturePdf, writeLibrary } from '../pdf-library'
import { installProbe } from '../plugins/pack-probe'
import { RunningApp } from '../running-app'
import { storesOf, type WindowStores } from '../window-stores'
import { type Figure, median } from './figure'

const RUNS = 3
const QUEUED_FILES = 500

/**
 * Short and long lists take turns, so a slowdown of the machine touches both medians.
 */
export async function measureTasks(folder: string): Promise<Figure[]> {
  const [short, long] = [[], []] as [TasksRun[], TasksRun[]]
  for (let run = 0; run < RUNS; run++) {
    short.push(await measureWith(folder, 10))
    long.push(await measureWith(folder, 1000))
  }
  // Each figure sets the median with 1,000 tasks beside the median of the same field with 10.
  const figure = (what: string, field: keyof TasksRun, unit: string, limits: Partial<Figure>): Figure => ({
    what,
    unit,
    ...limits,
    value: median(long.map((run) => run[field])),
    bare: { what: 'with 10 tasks', value: median(short.map((run) => run[field])) },
  })
  return [
    figure('Tasks page with 1,000 tasks', 'openMs', 'ms', { ratioLimit: 2 }),
    figure('A frame while two of them report', 'frameMs', 'ms', { ratioLimit: 2 }),
    figure('Writes for their progress', 'progressWrites', 'files', { limit: 0 }),
    figure(`Queueing ${QUEUED_FILES} files, longest block`, 'queueBlockMs', 'ms', { limit: 100 }),
    figure('Writes for queueing them', 'queueWrites', 'files', { limit: 1 }),
  ]
}

/**
 * Follows from what the page function returns, so a new measurement there can be used as a field
 * at once.
 */
type TasksRun = Awaited<ReturnType<typeof measureInPage>>

async function measureWith(folder: string, taskCount: number): Promise<TasksRun> {
  const userData = mkdtempSync(join(folder, 'tasks-'))
  writeLibrary(userData, [fixturePdf('paper')])
  installProbe(userData)
  // Paused tasks stand on the first tab, beside those that run.
  const stored = range(taskCount - 2).map((index) => {
    const fileData = { name: `Paper ${index}`, classify: 'pdf', size: 1e6 }
    return [
      `task-${index}`,
      { taskType: 'translate', status: 'paused', progress: 40, createdAt: index, fileData },
    ]
  })
  // Has to be in place before the application opens. It is a list of pairs of key and task, not an
  // object.
  writeFileSync(join(userData, 'Sivu.library/batchTasks.json'), JSON.stringify(stored))
  const app = new RunningApp('dist', userData, {
    env: { SIVU_BUILTIN_PLUGINS: mkdtempSync(join(folder, 'none-')) },
  })
  try {
    await app.open()
    // The inner await matters: without it the application would be stopped while the page still
    // measures.
    return await (await storesOf(app.page)).evaluate(measureInPage, QUEUED_FILES)
  } finally {
    await app.stop()
  }
}

/** Runs in the page. */
async function measureInPage({ pluginStore, dataStore }: WindowStores, queuedFiles: number) {
  // The helpers are defined in here because the function is sent to the page, where nothing of
  // this module exists. That is also why the number of files is a parameter.
  const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
  // The callback of an animation frame runs before the browser paints; the timeout after it lets
  // that frame finish.
  const painted = () => new Promise(requestAnimationFrame).then(() => pause(0))
  const queue = (prefix: string, length: number) => {
    // Makes copies with new ids of each file in the library. As the library holds one paper,
    // `length` is also the number of files queued.
    const files = dataStore.originFileData.flatMap((file) =>
      Array.from({ length }, (_, index) => ({ ...file, fileId: `${prefix}${index}` })),
    )
    const config = { translatePlugin: 'Probe', translateId: 'de', hold: true }
    pluginStore.createBatchTask({ type: 'translate', files, config })
  }
  let writes = 0
  const { saveFileData } = SIVU.file
  // Counts each save and then passes it on, so the application behaves as before.
  SIVU.file.saveFileData = (...args) => {
    writes++
    return saveFileData(...args)
  }

  queue('running', 2)
  await pause(2000) // the second starts at the next tick
  // Forgets the writes made while the two tasks were queued and started.
  writes = 0
  let percentage = 0
  // Both tasks report every 20 ms, about 50 times a second, and after 99 the percentage begins
  // again at 0.
  const reporting = setInterval(() => {
    percentage = (percentage + 1) % 100
    // A signal id is made of the file id and the language: "running0" and "de" give "running0-de".
    for (const signalId of ['running0-de', 'running1-de'])
      pluginStore.updateFileProgress({ signalId, percentage }, 'translate')
  }, 20)
  const clicked = performance.now()
  const links = [...document.querySelectorAll<HTMLElement>('[role="link"]')]
  links.find((link) => link.textContent?.startsWith('Tasks'))?.click()
  // The page counts as open once an article shows a progress bar. The loop has no time limit of
  // its own.
  while (!document.querySelector('article [role="progressbar"]')) await new Promise(requestAnimationFrame)
  await pause(0)
  const openMs = performance.now() - clicked

  const frameCount = 100
  const shown = performance.now()
  // The reports go on during these 100 frames, so their average includes the work of showing
  // progress.
  for (let frame = 0; frame < frameCount; frame++) await painted()
  const frameMs = (performance.now() - shown) / frameCount
  // Reports end before the queueing starts, so the writes after this point belong to the queueing.
  clearInterval(reporting)
  const progressWrites = writes

  let queueBlockMs = 0
  // Taken before the call, so the call's own blocking falls into the first gap: if it holds the
  // page for 80 ms, the first gap is at least 80 ms. Watching for two seconds also catches work
  // that the call puts off.
  let beat = performance.now()
  const end = beat + 2000
  queue('queued', queuedFiles)
  while (beat < end) {
    await pause(0)
    queueBlockMs = Math.max(queueBlockMs, performance.now() - beat)
    beat = performance.now()
  }
  return { openMs, frameMs, progressWrites, queueBlockMs, queueWrites: writes - progressWrites }
}
