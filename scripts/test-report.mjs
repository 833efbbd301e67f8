// A reporter of Vitest. Tells `test.mjs` how far a run is, and sums it up with a line for each failure.
import { writeFileSync } from 'node:fs'

const MAX_REASON_CHARS = 300 // Some messages contain whole pictures.
const PROGRESS_INTERVAL_MS = 30_000

export default class TestReport {
  #filesCount = 0
  #doneCount = 0
  #reportedAt = Date.now()

  onTestRunStart(files) {
    this.#filesCount = files.length
  }

  onTestModuleEnd() {
    this.#doneCount++
    if (Date.now() - this.#reportedAt < PROGRESS_INTERVAL_MS) return
    this.#reportedAt = Date.now()
    process.send(`${this.#doneCount} of ${this.#filesCount} files`)
  }

  onTestRunEnd(files, errors) {
    const tests = files.flatMap((file) => [...file.children.allTests()])
    const count = (state) => tests.filter((test) => test.result().state === state).length
    const failures = [
      ...tests.flatMap((test) =>
        describe(`${test.module.relativeModuleId} > ${test.fullName}`, test.result().errors),
      ),
      ...files.flatMap((file) => describe(file.relativeModuleId, file.errors())),
      ...describe('outside the tests', errors),
    ]
    const report = { passed: count('passed'), failed: failures.length, skipped: count('skipped'), failures }
    writeFileSync(process.env.SIVU_TEST_REPORT, JSON.stringify(report))
  }
}

/** One line, also for several errors of the same test. */
function describe(place, errors = []) {
  if (!errors.length) return []
  const [reason] = String(errors[0].message).split('\n')
  return [`${place}: ${reason.slice(0, MAX_REASON_CHARS)}`]
}
