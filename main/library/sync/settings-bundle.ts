// `sivu.json` in the remote root carries the settings, the prompt presets and the plugin index from device to device.
import { join } from 'node:path'
import { identity, omit, pickBy } from 'es-toolkit'
import { z } from 'zod'
import { isRecord } from '../../../base/values'
import type { OpenRecord, SettingsRecord } from '../../../bridge/records'
import {
  findRestored,
  getAppPaths,
  loadUnlessDamaged,
  readSetting,
  settled,
  storedServices,
  updateJson,
} from '../../host'
import { readServiceFile } from '../backup/restore-user-data'
import { syncedSettings } from '../foreign/foreign-settings'
import { digestOf, isSameDigests, toVersion } from './merge/digests'
import type { Layout } from './merge/layout'
import { losesChanges, mergeData } from './merge/merge-data'
import { flattenPresets, groupPresets } from './merge/presets'
import { createStrategy } from './merge/strategies'
import type { RemoteFolder } from './remote-folder'
import type { SyncRun } from './sync-run'
import { bodyOf } from './webdav/connection'

export const BUNDLE_NAME = 'sivu.json'

/** Applies the changes that a sync makes outside the library. */
export interface BundleEffects {
  storeSettings(changes: SettingsRecord): Promise<void>
  onPresetsChanged(): void
}

/**
 * A part may be missing or null, which counts as nothing to merge. The contents of the parts are
 * hardly checked here.
 */
const bundleSchema = z.object({
  agent: z.array(z.unknown()).nullish(),
  index: z.unknown().optional(),
  setting: z.custom<OpenRecord>(isRecord).nullish(),
})

interface Part {
  /** The path in the folder of the application's data. */
  path: string
  layout: Layout
  /** Converts the stored form into the one that is merged. `toStored` converts it back. */
  toMerged(stored: unknown): unknown
  /**
   * `mergePart` also passes the stored local form, which `identity` ignores.
   */
  toStored(merged: unknown, local: unknown): unknown
}

const parts = {
  agent: {
    path: 'integration/agent.json',
    layout: { kind: 'list', key: 'id' },
    toMerged: flattenPresets,
    toStored: groupPresets,
  },
  index: {
    path: 'integration/index.json',
    layout: { kind: 'settings' },
    toMerged: identity,
    toStored: identity,
  },
  setting: {
    path: 'SivuData/setting.json',
    layout: { kind: 'settings' },
    toMerged: sharedSettings,
    toStored: identity,
  },
} satisfies Record<string, Part>

/**
 * Merges the three parts one by one and applies them on this computer, then uploads one bundle of
 * the results if this sync pushes and there is a reason to.
 */
export async function syncSivuData(root: RemoteFolder, effects: BundleEffects) {
  const { run } = root
  const bytes = await root.read(BUNDLE_NAME)
  const remote = bytes && parseBundle(bytes)
  // A damaged bundle ends a sync that only pulls. One that pushes keeps the bytes aside and goes
  // on as if there were no bundle, so a new one replaces it.
  if (bytes && !remote) {
    if (!run.pushes) return void run.outcome.problems.push(`"${BUNDLE_NAME}" on the server is damaged`)
    await run.replaced.keep(BUNDLE_NAME, bytes)
  }

  const agent = await syncPluginFile(run, 'agent', remote?.agent, effects.onPresetsChanged)
  const index = await syncPluginFile(run, 'index', remote?.index)
  const setting = await syncSettings(run, remote?.setting, effects)
  const merges = [agent, index, setting]
  if (!run.pushes) return

  // Two devices may always have different settings. They must not overwrite each other's bundle at every sync.
  const content = {
    agent: agent.stored ?? null,
    index: index.stored ?? null,
    setting: setting.stored ?? null,
  }
  // Taken before `lastSync` is added, as the time would make every bundle look new.
  const stamp = digestOf(content)
  // The stamp in the ledger is that of this device's last upload. If only the settings differ from
  // the server's and the stamp is the same, the other device's bundle stays. Presets that differ
  // are uploaded regardless.
  const isNew = stamp !== run.ledger.get(BUNDLE_NAME).stamps.local || agent.differsFromRemote
  const isChanged = isNew && merges.some((merge) => merge.differsFromRemote)
  // A missing bundle is always written, and so is one after other uploads in this sync, which
  // renews `lastSync`.
  if (remote && !isChanged && !run.uploader.hasUploaded) return

  if (agent.losesRemoteChanges)
    await run.replaced.keep(parts.agent.path, JSON.stringify(remote?.agent, null, 2))
  const body = bodyOf(
    Buffer.from(JSON.stringify({ ...content, lastSync: new Date().toISOString() }, null, 2)),
  )
  // The digests are empty because the bundle isn't merged as a whole. Its parts have ledger
  // entries of their own, and only the stamp is compared next time.
  await root.upload(BUNDLE_NAME, body, { local: new Map(), remote: new Map(), localStamp: stamp })
  // Must follow the upload. If noted earlier, a failed upload would leave a ledger that claims the
  // server has the merged parts.
  for (const merge of merges) await merge.noteUploaded()
}

function parseBundle(bytes: Buffer) {
  try {
    return bundleSchema.parse(JSON.parse(bytes.toString()))
  } catch {
    return undefined
  }
}

async function syncPluginFile(
  run: SyncRun,
  name: 'agent' | 'index',
  remote: unknown,
  onChanged?: () => void,
) {
  const file = join(getAppPaths().aiPlugin.path, `${name}.json`)
  await settled(file)
  let merge = await mergePart(run, parts[name], await loadUnlessDamaged(file, undefined), remote)
  if (merge.changesLocal) {
    // The file may have changed since it was read above, so the merge is repeated with the content
    // that `updateJson` passes in. The new result replaces `merge`, so the ledger and the bundle
    // match what was written.
    const mergeAgain = async (local: unknown) => {
      merge = await mergePart(run, parts[name], local, remote)
      await merge.keepLocal()
      return merge.stored
    }
    await updateJson<unknown>(file, undefined, mergeAgain, 2, loadUnlessDamaged)
    onChanged?.()
  }
  await merge.noteStored()
  return merge
}

async function syncSettings(run: SyncRun, remote: OpenRecord | null | undefined, effects: BundleEffects) {
  const before = readSetting()
  // Only the user may choose a service from a backup, and on this computer. The choice of another one stays on the server.
  const services = [...storedServices(await readServiceFile()).values()]
  // Settings from the server whose value `findRestored` recognises among the stored services. They
  // are taken out of both sides before the merge, so they neither change this computer nor count
  // as a difference.
  const left = pickBy(sharedSettings(remote) ?? {}, (value) => findRestored(services, value) !== undefined)
  const withoutLeft = (settings: object) => omit(settings as OpenRecord, Object.keys(left))
  const merge = await mergePart(run, parts.setting, withoutLeft(before), remote && withoutLeft(remote))
  if (merge.changesLocal && isRecord(merge.stored)) {
    await merge.keepLocal()
    // Only the settings that differ are stored, and none that the user has changed during the merge.
    const present = readSetting()
    // If a setting was "a" before, the merge gives "b" and the user has meanwhile chosen "c", it
    // is skipped and "c" stays. A setting that was missing counts as null.
    const changes = pickBy(
      merge.stored as SettingsRecord,
      (value, key) => present[key] === before[key] && digestOf(value) !== digestOf(before[key] ?? null),
    )
    await effects.storeSettings(changes)
  }
  await merge.noteStored()
  // The settings left out are put back for the bundle, so an upload from here doesn't delete them
  // on the server.
  return { ...merge, stored: { ...(merge.stored as SettingsRecord), ...left } }
}

/**
 * Merges one part from its local, remote and last agreed state, and writes no part itself. The
 * caller calls `keepLocal` before it overwrites the local content, `noteStored` after that, and
 * `noteUploaded` once the bundle is on the server.
 */
async function mergePart(
  { ledger, replaced, rule, pulls }: SyncRun,
  part: Part,
  stored: unknown,
  fetched: unknown,
) {
  const key = `/${part.path}` // No file of the library has such a path.
  const local = await toVersion(part.toMerged(stored), part.layout)
  const remote = await toVersion(part.toMerged(fetched), part.layout)
  const base = ledger.baseOf(key, local.digests, remote.digests)
  const result = await toVersion(
    mergeData({ local, remote, base }, part.layout, createStrategy(rule)),
    part.layout,
  )
  // A part without local content is not written.
  const changesLocal = pulls && local.content !== undefined && !isSameDigests(local.digests, result.digests)
  // In a sync that doesn't pull, this computer keeps its old content, and the ledger must say so
  // even though the bundle gets the merged one.
  const localAfter = changesLocal ? result : local
  return {
    stored: part.toStored(result.content, stored),
    changesLocal,
    differsFromRemote: !isSameDigests(remote.digests, result.digests),
    losesRemoteChanges: losesChanges(remote.digests, base, result.digests),
    // Keeps a copy of the old content only if the merge drops changes made here since the base.
    async keepLocal() {
      await ledger.note(key, local.digests, remote.digests)
      if (losesChanges(local.digests, base, result.digests))
        await replaced.keep(part.path, JSON.stringify(stored, null, 2))
    },
    noteStored: () => ledger.note(key, localAfter.digests, remote.digests),
    noteUploaded: () => ledger.note(key, localAfter.digests, result.digests),
  }
}

/**
 * Anything but an object gives undefined, so a missing part has no content instead of empty
 * settings.
 */
function sharedSettings(settings: unknown): SettingsRecord | undefined {
  return isRecord(settings) ? syncedSettings(settings) : undefined
}
