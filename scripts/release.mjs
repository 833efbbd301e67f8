// Packs the two files that a release on GitHub needs, from the files that Git tracks:  npm run release [-- FOLDER]
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { buffer } from 'node:stream/consumers'
import yazl from 'yazl'
import { projectVersion, root } from './project.mjs'

const version = projectVersion()
// Stops before anything is written: "1.2" and "10.0.3" pass, "1.2.3-beta" and "v1.2.3" don't.
if (!/^\d+(\.\d+)*$/.test(version)) throw new Error(`Sivu installs only versions like 1.2.3, not ${version}`)

const zip = new yazl.ZipFile()
/**
 * With `-z`, Git ends each path with a NUL and doesn't quote unusual names. The last NUL leaves an
 * empty string, which the filter drops.
 */
const tracked = execFileSync('git', ['ls-files', '-z'], { cwd: root, encoding: 'utf8' })
for (const path of tracked.split('\0').filter(Boolean)) zip.addFile(join(root, path), path)
// Without this call the output stream would never end, and the next line would wait forever.
zip.end()
const archive = await buffer(zip.outputStream)

const folder = resolve(process.argv[2] ?? join(root, 'release'))
const name = `sivu-${version}.zip`
const digest = createHash('sha512').update(archive).digest('hex')
mkdirSync(folder, { recursive: true })
writeFileSync(join(folder, name), archive)
// Two spaces between digest and name, as `sha512sum -c` expects.
writeFileSync(join(folder, `${name}.sha512`), `${digest}  ${name}\n`)
console.log(`Attach ${name} and ${name}.sha512 from ${folder} to a release with the tag v${version}.`)
