// Opens Sivu: in the instance that runs already, or as an installed update, else after setting up and building what is missing.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildIfChanged } from './build.mjs'
import { projectVersion, root } from './project.mjs'
import { setUp } from './setup.mjs'

const hostModule = (name) => pathToFileURL(join(root, 'dist/main', name)).href

const wasBuilt = existsSync(join(root, 'dist'))

if (!(wasBuilt && (await isHandedOver()))) {
  setUp()
  buildIfChanged()
  // Before its first build a copy could not ask.
  if (wasBuilt || !(await isHandedOver())) await import(hostModule('index.js'))
}

async function isHandedOver() {
  const { handOver } = await import(hostModule('hand-over.js'))
  return handOver(process.argv, projectVersion())
}
