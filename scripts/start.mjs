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
  if (!existsSync(join(root, 'dist/main'))) return false
  // Under an address of its own: the build may bring another version of the module, for the host.
  const { claimInstance } = await import(`${hostModule('instance.js')}?before-build`)
  const { userDataFolder } = await import(`${hostModule('paths.js')}?before-build`)
  const instance = await claimInstance(userDataFolder(), process.argv.slice(1))
  await instance?.release()
  return !instance
}
