/*
 * Checks when a retry of the PDF conversion asks before it replaces Markdown: a dropped PDF is
 * judged by what exists on disk, a library document by the `parseData` of its record.
 */
import { expect, test, vi } from 'vitest'
import { fakeHost } from '../../dev/fake-host'
import { toMarkdown } from './to-markdown'

/**
 * `vi.mock` is moved above the imports, so the mock it hands out must be hoisted too. It answers
 * no, so `false` from `confirmRetry` shows that the question was asked.
 */
const { confirm } = vi.hoisted(() => ({ confirm: vi.fn(async () => false) }))
vi.mock('../../kit', () => ({ confirm }))

test('a retry asks before it replaces Markdown that another task has made beside a dropped PDF', async () => {
  const { host } = fakeHost({ 'file.pathExist': (path) => path === '/data/sivu_pdf_parse/done/full.md' })
  const mayRetry = (path: string) => toMarkdown.confirmRetry?.({ name: path, classify: 'pdf', path }, host)
  expect(await mayRetry('/data/new.pdf')).toBe(true)
  // Calls are not cleared between retries, so this check must come before the one that asks.
  expect(confirm).not.toHaveBeenCalled()
  expect(await mayRetry('/data/done.pdf')).toBe(false)
})

test('a retry asks before it replaces the Markdown that a document of the library has already', async () => {
  const { host } = fakeHost()
  const file = { name: 'a', classify: 'pdf', path: 'pdf/a/a.pdf', workspaceId: 'A' }
  expect(await toMarkdown.confirmRetry?.(file, host)).toBe(true)
  const converted = { ...file, parseData: { contentPath: 'pdf/a/extracted/content.json' } }
  expect(await toMarkdown.confirmRetry?.(converted, host)).toBe(false)
})
