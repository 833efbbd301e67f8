// Runs everything that must pass before a change goes in. All steps run, even if one fails.
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { root } from './project.mjs'
import { setUpFully } from './setup.mjs'

const reports = mkdtempSync(join(tmpdir(), 'sivu-reports-'))
const emptyResult = { passed: 0, failed: 0, skipped: 0, failures: [] }

setUpFully()
console.log('Running lint, types, build and unit tests, then the journeys …')
const results = await Promise.all([
  runCheck('Lint', 'node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'),
  runCheck('Types', 'node_modules/typescript/bin/tsc', '-p', '.'),
  runCheck('Build', 'scripts/build.mjs'),
  runTests('Unit tests', 'vitest.config.ts'),
])
// Runs alone, because each journey needs a whole browser, and would be slowed down by the unit tests until it times
// out.
results.push(await runTests('Journeys', 'tests/vitest.config.ts'))
rmSync(reports, { recursive: true })

const sum = (count) => results.reduce((total, result) => total + result[count], 0)
// Printed at the end, because often only the end of a long output is kept.
for (const failure of results.flatMap(({ failures }) => failures)) console.log(`FAILED: ${failure}`)
console.log(`${sum('passed')} passed, ${sum('failed')} failed, ${sum('skipped')} skipped`)
process.exitCode = sum('failed') ? 1 : 0

/** Counts as one test. */
async function runCheck(name, ...command) {
  const isPassed = await run(name, command)
  return isPassed ? { ...emptyResult, passed: 1 } : { ...emptyResult, failed: 1, failures: [name] }
}

async function runTests(name, config) {
  const report = join(reports, name)
  const isPassed = await run(
    name,
    [
      'node_modules/vitest/vitest.mjs',
      'run',
      '--config',
      config,
      '--reporter=default',
      '--reporter=./scripts/test-report.mjs',
    ],
    { SIVU_TEST_REPORT: report },
  )
  const result = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : emptyResult
  // A run can fail without a failed test, for instance when nothing could be loaded.
  return isPassed || result.failed ? result : { ...result, failed: 1, failures: [name] }
}

/** Runs a script of Node.js and prints its output in one piece. Before that, prints how far it says it is. */
async function run(name, command, env) {
  const started = performance.now()
  const child = spawn(process.execPath, command, {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    env: { ...(process.stdout.isTTY && { FORCE_COLOR: '1' }), ...process.env, ...env },
  })
  child.on('message', (progress) => console.log(`${name}: ${progress}`))
  let output = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      output += text
    })
  }
  const code = await new Promise((resolve) => child.on('close', resolve))
  const seconds = ((performance.now() - started) / 1000).toFixed(1)
  console.log(`── ${name}: ${code === 0 ? 'passed' : 'FAILED'} after ${seconds} s\n${output}`)
  return code === 0
}
