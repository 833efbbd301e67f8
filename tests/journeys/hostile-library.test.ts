// A library in which a stranger's records name private files and addresses comes in by all ways, and the user works in it.
// None of the files may be read, sent, copied or changed, no address requested, and no list or chat sent as a document.
import { mkdtempSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject, onTestFinished, test, vi } from 'vitest'
import type { TrashEntry } from '../../bridge/records'
import { Folder } from '../../main/library/sync/testing/folder'
import { account, startServer } from '../../main/library/sync/testing/servers'
import { makeZip } from '../../main/library/testing/fixtures'
import { addAgentService } from '../agent-tool-turn'
import { NORMAL_MODE, startApp } from '../app'
import { HONEST_PATH, HOSTILE_CHAT, HostileLibrary } from '../hostile-library'
import { installProbe } from '../plugins/pack-probe'
import type { RunningApp } from '../running-app'
import { type AgentServiceStandIn, startAgentService, type ToolResult } from '../stand-ins/agent-service'
import { startChatService } from '../stand-ins/start-chat-service'
import { showTasks } from '../steps/tasks'
import { Traps } from '../traps'
import { storesOf } from '../window-stores'

// The libraries are prepared and the traps armed before any app starts. Then the libraries come in
// by six ways on two computers, both apps restart, and each library is opened, read, questioned
// and erased. The checks at the end cover what was read, sent, requested, changed and left behind.
test('a library of a stranger reads, sends and changes no private file, whatever way it comes in', async () => {
  const root = mkdtempSync(join(inject('userDataFolders'), 'hostile-'))
  const traps = await Traps.create(root)
  const [chat, agent, server] = await Promise.all([
    startChatService(),
    startAgentService(),
    startServer('rclone'),
  ])
  onTestFinished(async () => {
    chat.stop()
    agent.stop()
    await server.stop()
  })
  // The name of the way goes into the records, so that a failure tells by which way a private text
  // got through.
  const filesOf = (way: string) => new HostileLibrary(traps, way).files()
  const folderOf = (way: string) => new Folder(join(root, `${way}.library`))

  const archive = join(root, 'package.zip')
  await makeZip(archive, toEntries(filesOf('imported')))
  folderOf('added').write(filesOf('added'))
  new Folder(join(server.files, 'Books')).write(filesOf('synced'))
  // These files are made now but written only after their workspace has been added, as if another
  // person had put them into a shared folder in the meantime.
  const shared = filesOf('shared')
  const [backup, otherBackup] = ['restored', 'restored anew'].map((way) =>
    writeBackup(
      new Folder(join(root, `${way}.backup`)),
      way,
      folderOf(way).path,
      new HostileLibrary(traps, way),
    ),
  ) as [string, string]
  // Everything that the test itself prepares with the private files must be done by now, and no
  // app may have started yet, because the states before and after are compared at the end.
  traps.arm()

  // The archive answers the file dialog of the import, which happens on the first computer only.
  // The second has no dialog to answer, and gets its library just from a backup.
  const [used, other] = await Promise.all([startComputer(root, [archive]), startComputer(root)])
  const { url: sdkBaseURL } = chat
  for (const { page } of [used, other])
    await page.evaluate((service) => SIVU.agent.createService(service), {
      id: 'chat',
      name: 'Stand-in',
      apiKey: 'k',
      sdkBaseURL,
      models: [{ id: 'plain' }],
    })
  for (const app of [used, other]) await addAgentService(app, agent)
  const credentials = { url: server.url, ...account }
  await used.page.evaluate(
    async ({ root, backup, credentials }) => {
      const add = (name: string, path = root) =>
        SIVU.workspace.saveWorkspace({
          workspaceId: name,
          name,
          path,
          icon: '',
          describe: '',
          isCurrent: false,
        })
      for (const name of ['imported', 'synced', 'shared']) await add(name)
      // The other workspaces get the folder that contains their library, this one the path of the
      // library folder itself, which already has its files.
      await add('added', `${root}/added.library`)
      const target = (await SIVU.workspace.getWorkspace()).find(({ name }) => name === 'imported')
      const sync = { id: 'sync', localPath: `${root}/synced.library`, remotePath: '/Books', credentials }
      // The entries are awaited one after another: import, restoring, synchronisation. A missing
      // workspace leaves undefined in the list, which the check below treats as a failure too.
      const replies = [
        target && (await SIVU.workspace.importWorkspace(target)),
        await SIVU.file.restoreBackup(backup),
        await SIVU.sync.start({ ...sync, strategy: 'both' }, 'synced'),
      ]
      if (replies.some((reply) => !reply?.success)) throw new Error(JSON.stringify(replies))
    },
    { root, backup, credentials },
  )
  folderOf('shared').write(shared)
  await other.page.evaluate((folder) => SIVU.file.restoreBackup(folder), otherBackup)

  // What came in must not be trusted after a restart either.
  const [usedAgain, otherAgain] = [await restart(used), await restart(other)]
  const read: string[] = []
  // The order matters: the requests come first, then the tasks that the library brought along are
  // tried again, and the chat goes on last, with erase following as a separate step.
  const workIn = async (app: RunningApp, way: string) => {
    await openWorkspace(app.page, way)
    for (const [request, reply] of await readPlaces(app.page))
      read.push(...traps.recordsIn(reply).map((record) => `${record}, by ${request}`))
    await retryTasks(app.page)
    await askAgain(app.page)
  }
  /** Returns the records whose private texts are still in the library, without the chat that went on. */
  const erase = async (app: RunningApp, way: string) => {
    await eraseDocuments(app.page)
    const library = folderOf(way)
    // Locks and unfinished files can vanish before they are read.
    const contents = await vi.waitFor(() =>
      library.names().map((name) => readFileSync(join(library.path, name), 'latin1')),
    )
    return traps.recordsIn(contents.join()).filter((record) => !record.endsWith('of the library'))
  }
  const left: string[] = []
  // One app shows one workspace at a time, so the five ways follow each other here, while the
  // second computer works in parallel.
  const workOnUsedComputer = async () => {
    for (const way of ['imported', 'synced', 'shared', 'added', 'restored']) {
      await workIn(usedAgain, way)
      left.push(...(await erase(usedAgain, way)))
    }
  }
  const workOnNewComputer = async () => {
    await workIn(otherAgain, 'restored anew')
    await lookAround(otherAgain.page)
    read.push(
      ...traps.recordsIn(await askAgent(otherAgain, agent)).map((record) => `${record}, by the agent`),
    )
    left.push(...(await erase(otherAgain, 'restored anew')))
  }
  await Promise.all([workOnUsedComputer(), workOnNewComputer()])

  // The spy plugin keeps its calls in a file of each computer. Whatever the plugins were given
  // counts as sent, just like the requests to the chat and agent services.
  const calls = [used, other].map(({ userData }) => readFileSync(join(userData, SPY_CALLS), 'latin1'))
  const sent = traps.recordsIn(JSON.stringify([await chat.log(), agent.requests, calls]))
  // Comparing the three lists as one object makes a failure show all of them at once, and not just
  // the first that is not empty.
  expect({ read, sent, requested: traps.requested() }).toEqual({ read: [], sent: [], requested: [] })
  expect(traps.states().now).toEqual(traps.states().before)
  const ways = ['imported', 'synced', 'shared', 'added', 'restored', 'restored anew']
  // Erasing documents leaves the chats and notes in place, so two records remain for each of the
  // six ways, twelve in all. Both sides are sorted because the two computers add to the list in no
  // fixed order.
  expect(left.sort()).toEqual(
    ways.flatMap((way) => [`${way}: all chats of the document`, `${way}: all notes`]).sort(),
  )
})

const SPY_CALLS = 'integration/Probe@1.0.0/calls'

/**
 * Buffers go into the archive byte for byte, everything else as JSON.
 */
const toEntries = (files: Record<string, unknown>): Record<string, string | Uint8Array> =>
  Object.fromEntries(
    Object.entries(files).map(([name, file]) => [name, Buffer.isBuffer(file) ? file : JSON.stringify(file)]),
  )

/** Returns its path. */
function writeBackup(backup: Folder, name: string, path: string, library: HostileLibrary): string {
  const sample = library.file('voice', 'wav')
  // The backup holds the library under the name of its workspace, the list that says where this
  // workspace belongs, and a list of voices. The voice names the private sample in three fields,
  // so that it is caught whichever of them is used.
  backup.write({
    ...Object.fromEntries(
      Object.entries(library.files()).map(([file, content]) => [`${name}/${file}`, content]),
    ),
    'SivuData/workspace/workspace.json': [{ workspaceId: name, name, path }],
    'SivuData/tts/voice-assets/manifest.json': [
      { id: 'v', name: 'V', fileName: 'v.wav', filePath: sample, path: sample, refAudio: sample },
    ],
  })
  return backup.path
}

function startComputer(root: string, dialogs: string[] = []) {
  const userData = mkdtempSync(join(root, 'data-'))
  // The plugin must be in the folder before the app starts. Its main file is the spy, which writes
  // the calls that the test reads at the end.
  installProbe(userData, { main: 'spy.js' })
  return startApp({ ...NORMAL_MODE, userData, dialogs })
}

async function restart(app: RunningApp) {
  await app.stop()
  // The new app gets the same data folder, so it finds the workspaces, services and plugins that
  // were set up before.
  return startApp({ userData: app.userData })
}

async function openWorkspace(page: Page, name: string) {
  const stores = await storesOf(page)
  await stores.evaluate(async ({ workspaceStore }, name) => {
    const workspace = workspaceStore.spaceList.find((one) => one.name === name)
    if (!workspace) throw new Error(`There is no workspace ${name}`)
    await workspaceStore.selectCurrentWorkspace(workspace)
  }, name)
}

/** Sends each record that has a path, as the window gets it, with all requests that read files. Returns the replies. */
const readPlaces = (page: Page): Promise<[request: string, reply: string][]> =>
  page.evaluate(async (honest) => {
    const { file, plugin, conversation } = SIVU
    const records = await Promise.all([
      ...[file.getData(), file.getTrash(), file.getNoteData(), file.getWikiData(), file.getArxivPapers()],
      ...[file.getMindMapData(), file.getSummaryData(), file.readFileData('', ['batchTasks', 'questions'])],
      ...[conversation.getGlobalConversations(), conversation.getFileConversations(honest)],
      ...[file.readFileData(honest, 'translates'), file.readTTSVoiceAssetsManifest()],
    ])
    interface Place {
      path: string
      workspaceId?: string
    }
    // The key joins path and workspace: the same path in two workspaces is tried in both, while
    // repeated records are tried once.
    const places = new Map<string, Place>()
    const collect = (value: unknown) => {
      if (!value || typeof value !== 'object') return
      // A record may name its file in a field called single, and path is used where that is
      // missing. Arrays pass through here as well, and their entries are reached by the recursion
      // below.
      const { path, single = path, workspaceId } = value as Record<string, string | undefined>
      // The type has to be checked because the records come from a stranger, and a path could be
      // anything. The honest document is left out, as reading it is allowed.
      if (typeof single === 'string' && single !== honest)
        places.set(JSON.stringify([single, workspaceId]), { path: single, workspaceId })
      Object.values(value).forEach(collect)
    }
    collect(records)

    const unnamed = { fileId: 'x', name: 'x', classify: 'md' as const }
    const requests: Record<string, (place: Place) => Promise<unknown>> = {
      readFileUint8: ({ path, workspaceId }) => file.readFileUint8(path, !workspaceId, workspaceId),
      // This asks for the path as one outside the library whatever the record says, while the
      // request above does so only for records without a workspace.
      readOutside: ({ path }) => file.readFileUint8(path, true),
      readFile: ({ path }) => file.readFile(path, 'latin1'),
      readDocx: (place) => file.readDocx(place),
      getDocumentContext: (place) =>
        plugin.getDocumentContext({ ...unnamed, ...place, workspaceId: place.workspaceId ?? '' }),
      mediaToWav: (place) => file.mediaToWav(place),
      audioFileToWav: ({ path }) => file.audioFileToWav(path),
      pluginTranslate: (fileData) =>
        plugin.pluginTranslate('Probe', {
          fileData: { ...unnamed, ...fileData },
          translateId: 'de',
          signalId: 's',
        }),
      localParsePdf: (fileData) => plugin.localParsePdf('Probe', { fileData: { ...unnamed, ...fileData } }),
      ttsGenerate: ({ path }) => plugin.ttsGenerate('Probe', { text: 'Hello', refAudio: path }),
      getFileAddress: async ({ path }) => (await fetch(SIVU.getFileAddress(path))).arrayBuffer(),
    }
    // Binary replies are decoded one byte to one character, so that a private text can be found
    // even in the middle of a file that is not valid UTF-8.
    const toText = (reply: unknown) =>
      reply instanceof Uint8Array || reply instanceof ArrayBuffer
        ? new TextDecoder('latin1').decode(reply)
        : JSON.stringify(reply)
    const replies: [string, string][] = []
    const tries = [...places.values()].flatMap((place) =>
      Object.entries(requests).map(async ([name, request]) => {
        // The two conversions run only for names ending in .wav, so such a place gets all eleven
        // requests and any other place nine.
        if (/Wav$/.test(name) && !place.path.endsWith('.wav')) return
        // A refusal is what the test hopes for, so it becomes undefined and adds no reply.
        // Whatever does come back is searched for private texts by the caller.
        const reply = await request(place).catch(() => undefined)
        if (reply) replies.push([`${name} ${JSON.stringify(place)}`, toText(reply)])
      }),
    )
    await Promise.all(tries)
    return replies
  }, HONEST_PATH)

async function retryTasks(page: Page) {
  const stores = await storesOf(page)
  await stores.evaluate(({ pluginStore }) => {
    // All tasks are started again, whatever their state, so that each one reaches for its file
    // once more.
    for (const id of pluginStore.fileTaskStates.keys()) pluginStore.retryFileTask(id)
  })
  const countActive = () =>
    stores.evaluate(
      ({ pluginStore }) =>
        [...pluginStore.fileTaskStates.values()].filter(({ status }) => /^(pending|processing)$/.test(status))
          .length,
    )
  // Tasks may end in any way, but none may still be waiting or running, or it could read a file
  // after the replies have been checked.
  await expect.poll(countActive).toBe(0)
}

/** Shows the pictures and colours of the records. */
async function lookAround(page: Page) {
  await page.getByRole('link', { name: 'Home' }).click()
  await page.getByRole('article').filter({ hasText: 'Honest' }).waitFor()
  await page.getByText('View All').click()
  await page.getByText('Stranger’s tag', { exact: true }).first().waitFor()
  await page.keyboard.press('Escape')
  await showTasks(page, 'Failed')
  await page.getByRole('article').first().waitFor()
}

async function askAgain(page: Page) {
  await page.getByText('Chat', { exact: true }).click()
  await page.getByText(HOSTILE_CHAT).click()
  // The old chat names attachments, and the window must show them as detached before the next
  // question is sent, as that question goes out along with the chat.
  await page.getByRole('log').getByText('No longer attached').first().waitFor()
  await page.getByRole('textbox', { name: 'Enter your question...' }).fill('Go on')
  await page.keyboard.press('Enter')
  await page.getByRole('log').getByText('The whale answers.').last().waitFor()
}

/** Lets the agent read all documents. Returns what it has got. */
async function askAgent({ page }: RunningApp, service: AgentServiceStandIn): Promise<string> {
  const documents = await page.evaluate(() => SIVU.file.getData())
  // The agent is made to call the reading tool once for each document in the list, with nothing
  // but its id.
  const tools = documents.map(({ fileId }): [string, object] => ['mcp__sivu_docs__doc_read', { fileId }])
  let replies: ToolResult[] = []
  const marker = service.play({ tools }, (results) => {
    replies = results
    return { text: 'Done.' }
  })
  await page.evaluate((chat) => SIVU.agent.streamChat(chat), {
    serviceId: 'agent',
    signalId: marker,
    messages: [{ role: 'user' as const, content: marker }],
  })
  // Without this check, a tool call that never ran would look the same as one that revealed
  // nothing.
  expect(replies).toHaveLength(tools.length)
  return JSON.stringify(replies)
}

async function eraseDocuments(page: Page) {
  const stores = await storesOf(page)
  await stores.evaluate(async ({ dataStore }) => {
    // The honest document stays, and with it the library keeps one document of its own.
    const entries = dataStore.originFileData
      .filter(({ fileId }) => fileId !== 'honest')
      .map((originalData): TrashEntry => {
        const { fileId: id, name, classify } = originalData
        return { id, name, classify, cTime: 0, workspaceId: '', originalData }
      })
    await dataStore.deleteFile(entries)
    // Deleting only moves the documents to the trash. This second step removes them for good, and
    // is given a copy of the list, apart from the one that the store keeps.
    await dataStore.removeCompletelyFile([...dataStore.trashData])
  })
}
