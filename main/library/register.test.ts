import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { WorkspaceRecord } from '../../bridge/records'
import { type GroupContext, userDataFolder } from '../host'
import { workspaceRequests } from './register'
import { temporaryLibrary, writeWorkspaces } from './testing/fixtures'

const place = temporaryLibrary()

test("pages may load the user's data and every library, also one that is added later", async () => {
  const allowed: string[] = []
  const old = join(place.root, 'Old.library')
  writeWorkspaces({ old })
  const platform = { files: { allow: (folder: string) => allowed.push(folder) } }
  const context = { platform, window: { shareItems() {} } }
  const requests = workspaceRequests(context as unknown as GroupContext)
  expect(allowed).toEqual([userDataFolder(), old])
  await requests['workspace.saveWorkspace']?.({
    ...{ workspaceId: 'new', name: 'New', path: place.root },
  } as WorkspaceRecord)
  expect(allowed).toContain(join(place.root, 'New.library'))
})
