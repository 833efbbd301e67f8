// Opens Sivu: in the instance that runs already, or as an installed update, else after setting up and building what is missing.
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'

const root = dirname(import.meta.dirname)
const wasBuilt = existsSync(join(root, 'dist'))

if (!(wasBuilt && (await isHandedOver()))) {
  // Loaded only now, since a second start needs nothing of it.
  const [{ setUp }, { buildAnew, isBuilt }] = await Promise.all([
    import('./setup.mjs'),
    import('./build.mjs'),
  ])
  setUp()
  if (!isBuilt()) {
    if (wasBuilt) await cancelStart()
    buildAnew()
  }
  // Before its first build a copy could not ask.
  if (wasBuilt || !(await isHandedOver())) await hostModule('index.js')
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
