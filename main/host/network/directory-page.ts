// Builds the page that the static server shows for a folder: its entries with size and time.
import { readdir, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join, posix } from 'node:path'
import { escape as escapeHtml } from 'es-toolkit'
import { inside } from '../store/inside'

interface Entry {
  name: string
  isFolder: boolean
  bytes: number
  changed: Date
}

export async function sendDirectoryPage(root: string, { url }: IncomingMessage, response: ServerResponse) {
  const path = decodedPath(url ?? '/')
  const folder = path === '/' ? root : inside(root, path)
  if (!folder || !(await isFolder(folder))) {
    response.writeHead(404).end('Not Found')
    return
  }
  const address = path.endsWith('/') ? path : `${path}/`
  response
    .setHeader('Content-Type', 'text/html;charset=utf-8')
    .end(toPage(address, await readEntries(folder)))
}

/** Returns "" for a malformed address. */
function decodedPath(url: string): string {
  try {
    return decodeURIComponent(url.replace(/[?#].*/, ''))
  } catch {
    return ''
  }
}

const isFolder = (path: string) =>
  stat(path).then(
    (facts) => facts.isDirectory(),
    () => false,
  )

async function readEntries(folder: string): Promise<Entry[]> {
  const names = await readdir(folder)
  const entries = await Promise.all(names.map((name) => readEntry(folder, name)))
  return entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name))
}

async function readEntry(folder: string, name: string): Promise<Entry> {
  const facts = await stat(join(folder, name))
  return { name, isFolder: facts.isDirectory(), bytes: facts.size, changed: facts.mtime }
}

function toPage(address: string, entries: Entry[]): string {
  const parent = address === '/' ? '' : row('folder', posix.dirname(address), '..', '', '')
  const title = escapeHtml(address)
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>${STYLE}</style>
<h1>${title}</h1>
<table>
<thead><tr><th>Name<th>Size<th>Changed</thead>
<tbody>
${parent}${entries.map((entry) => entryRow(address, entry)).join('')}</tbody>
</table>
</html>
`
}

function entryRow(address: string, { name, isFolder, bytes, changed }: Entry): string {
  const time = changed.toLocaleString('sv').slice(0, 16) // The Swedish format is YYYY-MM-DD hh:mm.
  return row(isFolder ? 'folder' : 'file', address + name, name, isFolder ? '' : readableSize(bytes), time)
}

const row = (kind: 'folder' | 'file', path: string, name: string, size: string, time: string) =>
  `<tr class="${kind}"><td><a href="${escapeHtml(encodeURI(path))}">${escapeHtml(name)}</a><td>${size}<td>${time}\n`

function readableSize(bytes: number): string {
  if (bytes < 1000) return `${bytes} B`
  const power = Math.min(Math.floor(Math.log10(bytes) / 3), 3)
  return `${(bytes / 1000 ** power).toFixed(1)} ${['B', 'kB', 'MB', 'GB'][power]}`
}

const icon = (path: string) =>
  `url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 16 16' fill='none' stroke='%23808080' stroke-linejoin='round'%3E%3Cpath d='${path}'/%3E%3C/svg%3E")`

const STYLE = `
:root { color-scheme: light dark; font: 14px/1.5 system-ui, sans-serif }
body { max-width: 760px; margin: 32px auto; padding: 0 24px }
h1 { padding: 0 8px; font-size: 18px; font-weight: 600 }
table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums }
th { text-align: left; font-weight: 500; opacity: .6 }
th, td { padding: 6px 8px; border-bottom: 1px solid #8883 }
td:first-child { width: 100%; overflow-wrap: anywhere }
td + td, th + th { text-align: right; white-space: nowrap; padding-left: 24px }
a { color: inherit; text-decoration: none; padding-left: 24px; background: left / 16px no-repeat }
a:hover, a:focus-visible { text-decoration: underline }
.folder a { background-image: ${icon('M1.5 3.5h5l1.5 2h6.5v7.5h-13z')} }
.file a { background-image: ${icon('M3.5 1.5h6l3 3v10h-9zM9.5 1.5v3h3')} }`
