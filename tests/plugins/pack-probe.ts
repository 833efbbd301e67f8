// Packs the probe plugin with the real 7-Zip, under any id and version.
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { PluginManifest } from '../../bridge/plugins'
import { packPlugin } from '../../scripts/pack-plugin.mjs'

const probeFolder = join(import.meta.dirname, 'probe')

/** Files to add to the package or to replace in it, by their paths. */
export type ProbeFiles = Record<string, string | Uint8Array>

/** Writes the unpacked probe into the folder. `fields` replace those of its manifest. */
function writeProbe(folder: string, fields: Partial<PluginManifest> = {}, files: ProbeFiles = {}) {
  cpSync(probeFolder, folder, { recursive: true })
  const manifest = { ...JSON.parse(readFileSync(join(folder, 'manifest.json'), 'utf8')), ...fields }
  for (const [name, content] of Object.entries({ 'manifest.json': JSON.stringify(manifest), ...files })) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
}

/** Returns the path of "<id>@<version>.zevar" in the output folder. */
export async function packProbe(
  outputFolder: string,
  fields?: Partial<PluginManifest>,
  files?: ProbeFiles,
): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-probe-'))
  try {
    writeProbe(folder, fields, files)
    return await packPlugin(folder, outputFolder, { level: 0 })
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Writes the probe into the user data as an install would, but faster. Returns its version folder. */
export function installProbe(
  userData: string,
  fields: Partial<PluginManifest> = {},
  files?: ProbeFiles,
): string {
  const folder = join(userData, 'integration', `${fields.pluginId ?? 'Probe'}@${fields.version ?? '1.0.0'}`)
  writeProbe(folder, fields, files)
  return folder
}
