// The host is killed while everything changes at once, and while another installation works in the same library. At the next
// start there must be every change that either of them has acknowledged, and no document or folder may be lost or doubled on
// its way to or from the trash.
import { randomInt, randomUUID } from 'node:crypto'
import { existsSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { JSHandle, Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import type { FolderRecord, LibraryFileRecord, OpenRecord, TrashEntry } from '../../bridge/records'
import { startApp, startBeside } from '../app'
import { fixturePdf, makeAnnotations } from '../pdf-library'
import type { RunningApp } from '../running-app'
import { storesOf, type WindowStores } from '../window-stores'

const KILLS = 4
/** While the host is frozen, its files are as after a kill at that moment, without the cost of a new start. */
const FREEZES_PER_KILL = 100
const LONGEST_PAUSE_MS = 20
/** The other installation works as slowly as a person, because each of its changes makes the window reload its lists. */
const OTHERS_PAUSE_MS = 1500
/** Two installations run, on a machine that may be busy. */
const LONGEST_RUN_MS = 1_200_000
const TYPING_MS = 12_000
/** During typing notes are saved every five seconds. The machine may be busy. */
const LONGEST_UNSAVED_MS = 9000

type Stores = JSHandle<WindowStores>

/** The changes that the host has acknowledged. */
class Ledger {
  /** The places of documents and folders; "either" while a move is not acknowledged. */
  readonly places = new Map<string, 'library' | 'trash' | 'either'>()
  /** The folder of each document in one. The document is in the trash when its folder is. */
  readonly filed = new Map<string, string>()
  readonly notes: string[] = []
  readonly chats: string[] = []
  readonly wikis: string[] = []
  readonly papers: string[] = []
  readonly translations: string[] = []
  readonly marks: OpenRecord[] = []
  /** The number of the latest description of the second workspace. */
  workspaceVersion = 0
  readonly typed: { word: string; time: number }[] = []
}

test(
  'every acknowledged change is stored when the host is killed at random moments',
  async () => {
    const ledger = new Ledger()
    let app = await startApp({ documents: [fixturePdf('geometry')] })
    const source = join(app.userData, 'source.md')
    writeFileSync(source, '# Source')
    const beside = await startBeside(join(app.userData, 'Sivu.library'))
    const { additions } = changesOf(await storesOf(beside.page), ledger, source)
    let isOver = false
    const others = Promise.all(
      additions.map(async (add) => {
        while (!isOver) {
          await add().catch((error) => isOver || Promise.reject(error))
          await wait(OTHERS_PAUSE_MS)
        }
      }),
    )
    onTestFinished(async () => {
      isOver = true
      await others
    })
    for (let kill = 0; kill < KILLS; kill++) {
      const stores = await storesOf(app.page)
      const { additions, changes } = changesOf(stores, ledger, source)
      await changeUntilKilled(app, ledger, [...additions, ...changes, await typingInto(app.page, ledger)])
      const typed = storedWords(app)
      const acknowledged = structuredClone(ledger) // The other installation goes on with its changes.
      app = await startApp({ userData: app.userData })
      await expectLedger(app, acknowledged)
      expect(storedWords(app)).toEqual(expect.arrayContaining(typed))
    }
  },
  LONGEST_RUN_MS,
)

test('a kill during constant typing loses only the text of the last seconds', async () => {
  const ledger = new Ledger()
  const app = await startApp()
  const type = await typingInto(app.page, ledger)
  const end = Date.now() + TYPING_MS + randomInt(5000)
  while (Date.now() < end) await type()
  app.host.kill('SIGKILL')
  const stored = new Set(storedWords(app))
  const lost = ledger.typed.filter(({ word }) => !stored.has(word))
  expect(lost.filter(({ time }) => time < end - LONGEST_UNSAVED_MS)).toEqual([])
  expect(stored.size).toBeGreaterThan(0)
})

const storedWords = (app: RunningApp): string[] =>
  JSON.stringify(app.readJson('Sivu.library/noteData.json')).match(/word\d+\./g) ?? []

/** Opens a new note. Returns a function that types the next word into it. */
async function typingInto(page: Page, ledger: Ledger) {
  await page.getByRole('link', { name: 'Notes' }).click()
  await page.getByRole('button', { name: 'New Note' }).first().click()
  const editor = page.getByLabel('Editor area, start typing to edit')
  await editor.click()
  return async () => {
    const word = `word${ledger.typed.length}.`
    await editor.pressSequentially(`${word} `)
    ledger.typed.push({ word, time: Date.now() })
  }
}

/** Repeats each kind of change, all kinds at the same time. Kills the host when each has been made at least once. */
async function changeUntilKilled(app: RunningApp, ledger: Ledger, changes: (() => Promise<unknown>)[]) {
  await Promise.all(changes.map((change) => change()))
  let isKilled = false
  const running = changes.map(async (change) => {
    try {
      for (;;) await change()
    } catch (error) {
      if (!isKilled) throw error
    }
  })
  const kill = freezeRepeatedly(app, ledger).finally(() => {
    isKilled = true
    app.host.kill('SIGKILL')
  })
  await Promise.all([kill, app.ended, ...running])
  await expect.poll(() => app.browser.isConnected()).toBe(false)
}

/** Freezes the host at random moments, and checks that its files lose nothing. It is still frozen at the end. */
async function freezeRepeatedly(app: RunningApp, ledger: Ledger) {
  const read = <T>(name: string) => app.readJson(`Sivu.library/${name}`) as T[]
  for (let freeze = 0; freeze < FREEZES_PER_KILL; freeze++) {
    app.host.kill('SIGCONT')
    await wait(randomInt(LONGEST_PAUSE_MS))
    app.host.kill('SIGSTOP')
    const trash = read<TrashEntry>('trash.json')
    const files = [...read<LibraryFileRecord>('file.json'), ...trash.flatMap((entry) => entry.files ?? [])]
    const stored = new Set([
      ...files.map(({ fileId }) => fileId),
      ...read<FolderRecord>('folder.json').map(({ folderId }) => folderId),
      ...trash.map(({ id }) => id),
    ])
    const lost = [...ledger.places.keys(), ...ledger.filed.keys()].filter((id) => !stored.has(id))
    expect(lost, 'in no list').toEqual([])
  }
}

function changesOf(stores: Stores, ledger: Ledger, source: string) {
  const importInto = (folderId: string) =>
    stores.evaluate(
      async ({ dataStore }, { path, folderId }) =>
        String((await dataStore.createFile({ path }, folderId))?.fileId),
      { path: source, folderId },
    )

  /** Creates a document or folder sometimes, and otherwise moves one that it has created to or from the trash. */
  const mover = (create: () => Promise<string>) => {
    const own: string[] = []
    return async () => {
      if (!own.length || randomInt(5) === 0) own.push(await create())
      await move(stores, ledger, own[randomInt(own.length)] as string)
    }
  }
  const createDocument = () => importInto('')
  const addDocument = async () => {
    ledger.places.set(await importInto(''), 'library')
  }
  const createFolder = async () => {
    const folderId = await stores.evaluate(async ({ workspaceStore }) =>
      String((await workspaceStore.addFolder())?.folderId),
    )
    ledger.places.set(folderId, 'library')
    ledger.filed.set(await importInto(folderId), folderId)
    return folderId
  }

  const writeNote = async () => {
    const noteId = randomUUID()
    const note = { noteId, title: noteId, content: { type: 'doc' }, createTime: 0, updateTime: 0 }
    await stores.evaluate(({ dataStore }, note) => dataStore.updateNote(note), note)
    ledger.notes.push(noteId)
  }
  const chat = async () => {
    const chatId = randomUUID()
    await stores.evaluate(({ conversationStore }, chatId) => {
      const messages = [{ role: 'user' as const, content: 'Why?', messageId: chatId }]
      return conversationStore.upsertConversation({ scene: 'global_chat' }, chatId, { messages })
    }, chatId)
    ledger.chats.push(chatId)
  }
  const mark = async () => {
    const added = { ...makeAnnotations('geometry', 1, 1)[0], id: randomUUID() }
    await stores.evaluate(
      ({ dataStore }, marks) =>
        dataStore.updateAnnotations(marks, dataStore.getFileData('geometry') as LibraryFileRecord),
      [...ledger.marks, added],
    )
    ledger.marks.push(added)
  }
  const makeWiki = async () => {
    const wikiId = await stores.evaluate(
      async ({ wikiStore }) => (await wikiStore.createWiki({ name: 'Algebra' })).wikiId,
    )
    ledger.wikis.push(wikiId)
  }
  const addPaper = async () => {
    const arxivId = randomUUID()
    await stores.evaluate(({ dataStore }, arxivId) => dataStore.updateArxivPaper({ arxivId }), arxivId)
    ledger.papers.push(arxivId)
  }
  const translate = async () => {
    const key = randomUUID()
    await stores.evaluate(({ dataStore, translatesStore }, key) => {
      const entries = new Map([[key, [{ text: 'Warum?' }]]])
      return translatesStore.add(
        dataStore.getFileData('geometry') as LibraryFileRecord,
        entries,
        () => entries,
      )
    }, key)
    ledger.translations.push(key)
  }
  const changeWorkspace = async () => {
    const version = ledger.workspaceVersion + 1
    const created = {
      workspaceId: 'second',
      name: 'Second',
      path: dirname(source),
      icon: '',
      isCurrent: false,
    }
    await stores.evaluate(
      async ({ workspaceStore }, { created, describe }) => {
        const known = workspaceStore.getWorkspaceFromId(created.workspaceId)
        await workspaceStore.createWorkspace({ ...(known ?? created), describe })
      },
      { created, describe: String(version) },
    )
    ledger.workspaceVersion = version
  }
  const movers = [mover(createDocument), mover(createDocument), mover(createFolder)]
  return {
    /** Several installations can make these at the same time. */
    additions: [writeNote, chat, makeWiki, addPaper, addDocument],
    changes: [...movers, mark, translate, changeWorkspace],
  }
}

async function move(stores: Stores, ledger: Ledger, id: string) {
  ledger.places.set(id, 'either')
  const place = await stores.evaluate(async ({ dataStore, workspaceStore }, id) => {
    const [file, folder] = [dataStore.getFileData(id), workspaceStore.getFolder(id)]
    if (folder) await workspaceStore.softDeleteFolder(folder)
    else if (file)
      await dataStore.deleteFile([
        { id, name: '', classify: 'md', cTime: 0, workspaceId: '', originalData: file },
      ])
    else await dataStore.revertFile(dataStore.trashData.filter((entry) => entry.id === id))
    return folder || file ? 'trash' : 'library'
  }, id)
  ledger.places.set(id, place)
}

async function expectLedger(app: RunningApp, ledger: Ledger) {
  const found = await (await storesOf(app.page)).evaluate(
    ({ dataStore, workspaceStore, conversationStore, wikiStore }) => {
      const { originFileData: files, trashData: trash, noteData } = dataStore
      return {
        library: [
          ...files.map(({ fileId }) => fileId),
          ...workspaceStore.allFolderList.map(({ folderId }) => folderId),
        ],
        trash: trash.flatMap(({ id, files = [] }) => [id, ...files.map(({ fileId }) => fileId)]),
        paths: files.map(({ path }) => path),
        notes: noteData.map(({ noteId }) => noteId),
        chats: conversationStore.conversations.map(({ chatId }) => chatId),
        wikis: wikiStore.wikiData.map(({ wikiId }) => wikiId),
        papers: dataStore.arxivData.map(({ arxivId }) => arxivId),
        workspace: workspaceStore.getWorkspaceFromId('second')?.describe,
      }
    },
  )
  const placesOf = (id: string) =>
    (['library', 'trash'] as const).flatMap((place) =>
      found[place].filter((one) => one === id).map(() => place),
    )
  for (const [id, place] of ledger.places) {
    if (place === 'either') expect(placesOf(id), id).toHaveLength(1)
    else expect(placesOf(id), id).toEqual([place])
  }
  for (const [fileId, folderId] of ledger.filed) expect(placesOf(fileId), fileId).toEqual(placesOf(folderId))
  expect(found.paths.filter((path) => !existsSync(join(app.userData, 'Sivu.library', path)))).toEqual([])
  expect(found.notes).toEqual(expect.arrayContaining(ledger.notes))
  expect(found.chats).toEqual(expect.arrayContaining(ledger.chats))
  expect(found.wikis).toEqual(expect.arrayContaining(ledger.wikis))
  expect(found.papers).toEqual(expect.arrayContaining(ledger.papers))
  expect(Number(found.workspace)).toBeGreaterThanOrEqual(ledger.workspaceVersion)
  const translations = app.readJson('Sivu.library/pdf/geometry/translates.json') as [string, unknown][]
  expect(translations.map(([key]) => key)).toEqual(expect.arrayContaining(ledger.translations))
  expect(app.readJson('Sivu.library/pdf/geometry/annotations.json')).toEqual(
    expect.arrayContaining(ledger.marks),
  )
}
