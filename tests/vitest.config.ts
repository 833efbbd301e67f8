import { availableParallelism } from 'node:os'
import { basename } from 'node:path'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/**
 * A long journey that starts last keeps one worker busy while the others have nothing left to do. Vitest would go by
 * the times of earlier runs, of which a fresh clone has none.
 */
const LONGEST_FIRST = ['killed-at-random', 'tour-settings', 'tour-pages', 'tour-dialogs']

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const rankOf = ({ moduleId }: TestSpecification) => {
      const rank = LONGEST_FIRST.indexOf(basename(moduleId, '.test.ts'))
      return rank < 0 ? LONGEST_FIRST.length : rank
    }
    return (await super.sort(files)).toSorted((a, b) => rankOf(a) - rankOf(b))
  }
}

export default defineConfig({
  test: {
    include: ['tests/journeys/**/*.test.ts'],
    css: { include: /\?raw$/ }, // Vitest empties style sheets, also those that travel as text.
    globalSetup: 'tests/build.ts',
    setupFiles: 'tests/wait-timeout.ts',
    expect: { poll: { timeout: 20_000 } },
    testTimeout: 240_000, // the longest takes half a minute on a quiet machine
    hookTimeout: 120_000,
    sequence: { sequencer: LongestFirst },
    // Each worker runs a browser of several processes.
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
  },
})
