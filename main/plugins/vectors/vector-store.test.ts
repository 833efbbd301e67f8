/*
 * Runs the vector store on real files, and checks what it returns as well as what it leaves on
 * disk. The tests share one folder, which is deleted before each of them, so a test opens a store
 * or makes the folder itself before it writes a file there. The vectors have at most three
 * numbers, so that similarities can be worked out by hand.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { getAppPaths } from '../../host'
import { ownUserData } from '../../host/testing/own-user-data'
import { cosineSimilarity, openVectorStore } from './vector-store'

ownUserData()
const folder = getAppPaths().vector.path
const record = (text: string, ...embedding: number[]) => ({ text, embedding, metadata: {} })

beforeEach(() => rmSync(folder, { recursive: true, force: true }))

test('each document is searched by itself, and one that cannot be compared has no hits', async () => {
  const store = await openVectorStore('service/a/model')
  // Compared with [1, 0], "near" has 2 / √5 ≈ 0.89, and "far" has 0, which is below the threshold
  // of 0.4.
  await store.addVectors('d1', [record('far', 0, 1), record('near', 2, 1)])
  await store.addVectors('d1', [record('same', 3, 0), record('zero', 0, 0)])
  await store.addVectors('d2', [record('near too', 2, 1)])
  // Comparing three numbers with two throws. The search logs that and goes on with the next
  // document.
  await store.addVectors('other', [record('of another length', 1, 0, 0)])
  // `topK` applies to each document, and the hits follow the order of `fileIds`, so two of "d1"
  // and one of "d2" make three.
  const hits = await store.search([1, 0], {
    topK: 2,
    threshold: 0.4,
    fileIds: ['d1', 'missing', 'other', 'd2'],
  })
  expect(hits.map(({ text }) => text)).toEqual(['same', 'near', 'near too'])
  expect(readdirSync(join(folder, 'service/a/model'))).toEqual(['d1', 'd2', 'other'])
})

test('without a list all documents of the model are searched, and no others', async () => {
  const store = await openVectorStore('service/a')
  // The folder of this store lies inside that of `service/a`, which must neither search nor clear
  // it.
  const below = await openVectorStore('service/a/b')
  await below.addVectors('d0', [record('of another model', 1, 0)])
  await store.addVectors('d1', [record('one', 1, 0), record('two', 0, 1)])
  await store.addVectors('d2', [record('three', 1, 0)])
  writeFileSync(join(folder, 'service/a/d3'), '[{"text"')
  const texts = (await store.search([1, 0])).map(({ text }) => text)
  expect(texts).toEqual(['one', 'three'])
  expect(await store.search([])).toEqual([])
  expect(await store.search([1, 0], { fileIds: [] })).toEqual([])

  expect((await store.getAllDocuments()).map((one) => one.pageContent)).toEqual(['one', 'two', 'three'])
  // The limit is checked before each document: "d2" gives one, "d1" raises that to three, and the
  // second "d2" is no longer read.
  const listed = await store.getAllVectorsForFiles(['d2', 'missing', 'd1', 'd2'], 2)
  expect(listed.map(({ text }) => text)).toEqual(['three', 'one', 'two'])

  expect(await store.removeVectorsByFilePath('d1')).toBe(2)
  expect(await store.getVectorCountForFile('d1')).toBe(0)
  await store.clearVectors()
  expect(readdirSync(join(folder, 'service/a'))).toEqual(['b'])
  expect(await below.getVectorCountForFile('d0')).toBe(1)
})

test('a damaged file counts as one without vectors, and is kept aside', async () => {
  const store = await openVectorStore('m')
  const file = join(folder, 'm/d1')
  writeFileSync(file, '[{"text"')
  expect(await store.hasVectorsForFile('d1')).toBe(false)
  await store.addVectors('d1', [record('new', 1)])
  expect(await store.hasVectorsForFile('d1')).toBe(true)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toHaveLength(1)
})

test('no name of a model leads out of the folder or fails there', async () => {
  // The last dot of ".." becomes "%2E", and the empty part of "s//m" becomes a folder named "%".
  for (const key of ['../../x', 's//m', 'nomic:latest.']) await openVectorStore(key)
  expect(readdirSync(folder).sort()).toEqual(['.%2E', 'nomic%3Alatest%2E', 's'])
})

test('vectors of earlier versions are taken over, but replace none', async () => {
  const legacy = join(getAppPaths().aiPlugin.path, 'vector-store')
  mkdirSync(join(legacy, 'm'), { recursive: true })
  mkdirSync(join(folder, 'm'), { recursive: true })
  writeFileSync(join(legacy, 'm/old'), '[]')
  writeFileSync(join(legacy, 'm/both'), '[]')
  // Differs from the legacy copy, so that overwriting it would show.
  writeFileSync(join(folder, 'm/both'), '[1]')
  await openVectorStore('m')
  expect(existsSync(legacy)).toBe(false)
  expect(readFileSync(join(folder, 'm/old'), 'utf8')).toBe('[]')
  expect(readFileSync(join(folder, 'm/both'), 'utf8')).toBe('[1]')
})

test('vectors of two lengths cannot be compared', () => {
  expect(cosineSimilarity([1, 1], [2, 2])).toBeCloseTo(1)
  expect(() => cosineSimilarity([1], [1, 2])).toThrow('Vectors must have the same dimensions')
})
