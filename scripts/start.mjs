// Opens Sivu in the running instance, or as an installed update. Otherwise sets up and builds what is missing first.
import { readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'

/** The exit code by which an older version, which installs this one, knows that it may offer the update again. */
const SET_UP_FAILED_CODE = 75

const root = dirname(import.meta.dirname)
const findBuild = () => statSync(join(root, 'dist'), { throwIfNoEntry: false })?.ino
const earlierBuild = findBuild()

if (!(earlierBuild && (await isHandedOver()))) {
  // Loaded only here, because a second start doesn't need it.
  const [{ setUp }, { buildAnew, isBuilt }] = await Promise.all([
    import('./setup.mjs'),
    import('./build.mjs'),
  ])
  try {
    setUp()
  } catch (error) {
    console.error(error)
    process.exit(SET_UP_FAILED_CODE)
  }
  const isCurrent = isBuilt()
  // Another start may have built while this one waited for it.
  if (earlierBuild && !(isCurrent && findBuild() === earlierBuild)) await cancelStart()
  if (!isCurrent) buildAnew()
  // A copy without a build could not check for a running instance before.
  if (earlierBuild || !(await isHandedOver())) await hostModule('index.js')
}

async function isHandedOver() {
  const { handOver } = await hostModule('hand-over.js')
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  return handOver(process.argv, version)
}

async function cancelStart() {
  const { cancelStart } = await hostModule('hand-over.js')
  await cancelStart()
}

function hostModule(name) {
  return import(pathToFileURL(join(root, 'dist/main', name)).href)
}
