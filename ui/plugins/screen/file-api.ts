// `pluginAPI.file`: the bridge's file requests, and operations on absolute paths that return failures instead of throwing.
import { messageOf } from '../../../base/values'
import type { DialogOptions } from '../../../bridge/records'
import type { Sivu } from '../../common/host'

/**
 * Taken from the host's signature, so the kinds passed below are checked against it.
 */
type DialogKind = Parameters<Sivu['openDialog']>[0]

export function createFileAPI(host: Sivu) {
  // Serves all four dialogs and gives them one form of reply. A cancelled dialog is `success:
  // false` with `canceled: true` and no `error`, which tells it from a failed one.
  const choose = (kind: DialogKind, options: DialogOptions) =>
    orFailure('Dialog failed', async () => {
      const isMultiple = options.properties?.includes('multiSelections') ?? false
      const picked = await host.openDialog(kind, options, isMultiple)
      // The host's answer may be one item, a list or nothing. Items without a path are dropped, so
      // a list of { path: "/a" } and null gives ["/a"].
      const filePaths = [picked].flat().flatMap((one) => one?.path || [])
      const [path] = filePaths
      // Awaited before the reply, so the plugin gets the paths only after the host has been told
      // of them. If this fails, the whole choice is reported as failed.
      await host.file.rememberOutsideFiles(filePaths)
      if (!path) return { success: false, canceled: true, filePaths }
      return { success: true, canceled: false, filePaths, filePath: path, path }
    })

  const openPath = (path: string) =>
    orFailure('Open path failed', async () => {
      const opened = await host.openFolderDialog(path)
      return { success: opened, path, opened }
    })

  // The host's requests are spread first, so that entries below with the same name, such as
  // `readFile`, replace them.
  return {
    ...host.file,

    openFile: ({ title, filters, properties = ['openFile'] }: DialogOptions = {}) =>
      choose('showOpenDialogSync', { title, filters, properties }),
    // Differs from `openFile` only in its default. A caller's own `properties` replace it
    // entirely, so without "multiSelections" one file is asked for.
    openMultipleFiles: ({
      title,
      filters,
      properties = ['openFile', 'multiSelections'],
    }: DialogOptions = {}) => choose('showOpenDialogSync', { title, filters, properties }),
    openFolder: ({ title, properties = ['openDirectory', 'createDirectory'] }: DialogOptions = {}) =>
      choose('showOpenDialogSync', { title, properties }),
    saveFile: ({ title, defaultPath, filters }: DialogOptions = {}) =>
      choose('showSaveDialogSync', { title, defaultPath, filters }),
    openPath,
    showItemInFolder: openPath,

    // The plugin itself may read any file, so its screen may too.
    readFileUint8: async (path: string, isAbsolutePath?: boolean, workspaceId?: string) => {
      // This request isn't wrapped in `orFailure`, so its errors reach the caller as rejections.
      if (isAbsolutePath) await host.file.rememberOutsideFiles([path])
      return host.file.readFileUint8(path, isAbsolutePath, workspaceId)
    },
    readFile: (path: string, encoding = 'utf-8') =>
      orFailure('Read file failed', async () => {
        await host.file.rememberOutsideFiles([path])
        const data = await host.file.readFile(path, encoding, true)
        // Null from the host becomes `success: false` without an `error`; an empty file still
        // succeeds.
        return { success: data !== null, data }
      }),
    writeFile: (path: string, data: unknown, encoding = 'utf-8') =>
      orFailure('Write file failed', async () => {
        // Accepts "utf8" and "utf-8" in any case. The error is thrown inside `orFailure`, so the
        // plugin receives it as a reply.
        if (!/^utf-?8$/i.test(encoding)) throw new Error('Only utf-8 encoding is currently supported')
        // The full path goes in the first argument, so name and extension stay empty. Null and
        // undefined are written as an empty text, other values as `String` renders them.
        await host.file.saveExtFile(path, { fileName: '', ext: '', data: String(data ?? '') }, true)
        return { success: true, filePath: path }
      }),
    // `success` says that the check worked; the answer itself is in `exists`.
    exists: (path: string) =>
      orFailure('exists failed', async () => ({ success: true, exists: await host.file.pathExist(path) })),
    // Unlike `exists`, a missing path is a failure here. The info holds nothing beyond the path
    // and its existence.
    getInfo: (path: string) =>
      orFailure('getInfo failed', async () =>
        (await host.file.pathExist(path))
          ? { success: true, info: { path, exists: true } }
          : { success: false, error: 'Path does not exist', exists: false },
      ),
    // The caller must know what the path is: `recursive` alone selects the folder request, and the
    // path isn't examined.
    remove: (path: string, recursive = false) =>
      orFailure('remove failed', async () => {
        await (recursive ? host.file.deleteFolder(path) : host.file.deleteFile(path))
        return { success: true }
      }),

    // The host has no requests for these operations. A plugin can do them in its main module, through `exec`.
    getFileStats: unavailable('getFileStats'),
    listDir: unavailable('listDir'),
    mkdir: unavailable('mkdir'),
    copy: unavailable('copy'),
    move: unavailable('move'),
  }
}

/**
 * Operations must be async functions, so that an error thrown in them becomes a rejection that
 * `catch` sees. The fallback is used when the error has no message.
 */
const orFailure = <Result>(fallback: string, operation: () => Promise<Result>) =>
  operation().catch((error) => ({ success: false, error: messageOf(error) || fallback }))

/**
 * Async like the working operations, so a plugin can await the reply and check `success` in the
 * same way.
 */
const unavailable = (name: string) => async () => ({
  success: false,
  error: `${name} is unavailable in current host`,
})
