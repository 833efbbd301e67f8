// Opens Sivu: in the instance that runs already, else after setting up and building what is missing.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildIfChanged } from './build.mjs'
import { root } from './project.mjs'
import { setUp } from './setup.mjs'

const hostModule = (name) => pathToFileURL(join(root, 'dist/main', name)).href

if (!(await isHandedOver())) {
  setUp()
  buildIfChanged()
  await import(hostModule('index.js'))
}

async function isHandedOver() {
  if (!existsSync(join(root, 'dist'))) return false
  const { handOver } = await import(hostModule('hand-over.js'))
  return handOver(process.argv)
}
