/*
 * Records what the platform is told to allow when the requests are set up, and again after a
 * workspace is saved.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { WorkspaceRecord } from '../../bridge/records'
import { type GroupContext, userDataFolder } from '../host'
import { workspaceRequests } from './register'
import { temporaryLibrary, writeWorkspaces } from './testing/fixtures'

const place = temporaryLibrary()

test('pages may load every library, also one that is added later, and of the rest only icons of plugins', async () => {
  const allowed: string[][] = []
  const old = join(place.root, 'Old.library')
  writeWorkspaces({ old })
  const platform = { files: { allow: (...args: string[]) => allowed.push(args) } }
  const context = { platform, window: { shareItems() {} } }
  const requests = workspaceRequests(context as unknown as GroupContext)
  const plugins = join(userDataFolder(), 'integration')
  // The plugin folder comes with a file name, which limits it to icons. The default library is
  // allowed although only the old one is listed.
  expect(allowed).toEqual([[plugins, 'icon.png'], [place.library], [old]])
  await requests['workspace.saveWorkspace']?.({
    workspaceId: 'new',
    name: 'New',
    path: place.root,
  } as WorkspaceRecord)
  // The library's folder is made from path and name: "New" under the root gives `New.library`.
  expect(allowed).toContainEqual([join(place.root, 'New.library')])
})
