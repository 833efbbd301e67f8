// Everything that must hold before a change goes in. Each step is heard, whatever becomes of the others.
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { root } from './project.mjs'
import { setUpFully } from './setup.mjs'

const reports = mkdtempSync(join(tmpdir(), 'sivu-reports-'))
const nothing = { passed: 0, failed: 0, skipped: 0 }

setUpFully()
const results = await Promise.all([
  runCheck('Lint', 'node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'),
  runCheck('Types', 'node_modules/typescript/bin/tsc', '-p', '.'),
  runCheck('Build', 'scripts/build.mjs'),
  runTests('Unit tests', 'vitest.config.ts'),
])
// By themselves, since each runs a whole browser: beside the unit tests they would be slower and wait in vain.
results.push(await runTests('Journeys', 'tests/vitest.config.ts'))
rmSync(reports, { recursive: true })

const sum = (count) => results.reduce((total, result) => total + result[count], 0)
console.log(`${sum('passed')} passed, ${sum('failed')} failed, ${sum('skipped')} skipped`)
process.exitCode = sum('failed') ? 1 : 0

/** Counts as one test. */
async function runCheck(name, ...command) {
  const isPassed = await run(name, command)
  return isPassed ? { ...nothing, passed: 1 } : { ...nothing, failed: 1 }
}

async function runTests(name, config) {
  const report = join(reports, name)
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const isPassed = await run(name, [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--config',
    config,
    ...reporters,
  ])
  if (!existsSync(report)) return { ...nothing, failed: 1 }
  const { numPassedTests, numFailedTests, numPendingTests, numTodoTests } = JSON.parse(
    readFileSync(report, 'utf8'),
  )
  return {
    passed: numPassedTests,
    // A file that cannot be loaded, or an error outside the tests, fails the run but no test.
    failed: isPassed ? 0 : Math.max(numFailedTests, 1),
    skipped: numPendingTests + numTodoTests,
  }
}

/** Runs a script of Node.js and prints its output in one piece. */
async function run(name, command) {
  const started = performance.now()
  const child = spawn(process.execPath, command, {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...(process.stdout.isTTY && { FORCE_COLOR: '1' }), ...process.env },
  })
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
