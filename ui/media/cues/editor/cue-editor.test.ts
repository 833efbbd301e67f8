// @vitest-environment jsdom
import { toast } from '../../../kit'
import '../../../dev/test-dom'
import { runInAction } from 'mobx'
import { afterEach, expect, test, vi } from 'vitest'
import { eventBus } from '../../../common/events'
import type { Answers } from '../../../dev/fake-host'
import { cue, openRecording } from '../../testing/open-recording'
import { shownTranslation } from '../../translating/shown-translation'
import { CueEditor } from './cue-editor'
import { CueFinder } from './cue-finder'

const notices = vi.spyOn(toast, 'error')
afterEach(() => {
  notices.mockClear()
  localStorage.clear()
})

async function openEditor(parts = {}, answers: Answers = {}) {
  const recording = await openRecording(
    { transcriptInfo: [cue(1, 'one'), cue(2, 'two'), cue(3, 'three')], ...parts },
    () => answers,
  )
  const editor = new CueEditor(recording.session, recording.store)
  const textsNow = () => recording.session.transcript.map(({ text }) => text)
  return { ...recording, editor, textsNow }
}

test('an open form follows its cue and keeps what was typed, whatever is done to others', async () => {
  const { editor, session, stored } = await openEditor()
  const finder = new CueFinder(session, editor)
  editor.openForm(2)
  editor.type({ from: '00:00:03.5' })
  await editor.delete(0)
  await editor.insertBelow(0)
  finder.toggle()
  finder.search({ text: 'THREE' })
  finder.setReplacement('drei')
  await finder.replaceAll()
  expect([editor.formIndex, editor.draft.text]).toEqual([2, 'drei'])
  await editor.save()
  expect(stored('transcriptInfo')).toMatchObject([
    { text: 'two' },
    { text: 'Please enter subtitle content' },
    { text: 'drei', timestamps: { from: '00:00:03,500' } },
  ])
  expect(editor.form).toBeUndefined()
})

test('what was typed into a form is saved when the next cue is opened, and undone in one step', async () => {
  const { editor, textsNow, stored } = await openEditor()
  editor.openForm(0)
  editor.type({ text: 'ONE' })
  editor.openForm(1)
  expect([textsNow(), editor.draft.text]).toEqual([['ONE', 'two', 'three'], 'two'])
  await vi.waitFor(() => expect(stored('transcriptInfo')).toMatchObject([{ text: 'ONE' }, {}, {}]))
  await editor.undo()
  expect([textsNow(), editor.canUndo]).toEqual([['one', 'two', 'three'], false])

  editor.openForm(0)
  editor.type({ text: ' ' })
  editor.openForm(1)
  expect(
    [editor.formIndex, editor.draft.text, notices.mock.calls.length],
    'what is invalid stays open',
  ).toEqual([0, ' ', 1])
  editor.closeForm()
  editor.openForm(0)
  expect(editor.draft.text).toBe('one')
})

test('what was typed is back in a new window, until it is saved or cancelled', async () => {
  const { editor, session, store } = await openEditor()
  editor.openForm(0)
  editor.type({ text: 'half' })
  editor.openForm(2)
  editor.type({ text: 'THREE' })

  const next = new CueEditor(session, store)
  expect([next.formIndex, next.draft.text]).toEqual([2, 'THREE'])
  await next.save()
  next.openForm(0)
  expect(next.draft.text).toBe('half')
  next.closeForm()
  expect(new CueEditor(session, store).form).toBeUndefined()
})

test('a form saves into the translation that it showed', async () => {
  const translates = [
    ['de-x', [{ text: 'eins' }]],
    ['fr-x', [{ text: 'un' }]],
  ]
  const { editor, store, session, stored } = await openEditor({ translates })
  editor.openForm(0)
  expect(editor.draft.translatedText).toBe('eins')
  editor.type({ text: 'ONE' })
  await store.persistSubtitleState(session.file, { translateId: 'fr-x' })
  await editor.save()
  expect(stored('translates')).toMatchObject([
    ['de-x', [{ text: 'eins' }, {}, {}]],
    ['fr-x', [{ text: 'un' }, {}, {}]],
  ])
})

test('steps go back and forth, also over what a job has replaced, and a reset keeps its result', async () => {
  const { editor, store, session, textsNow, stored } = await openEditor()
  await editor.delete(0)
  await editor.delete(0)
  await editor.undo()
  expect([textsNow(), editor.canRedo]).toEqual([['two', 'three'], true])
  await editor.redo()
  await editor.undo()
  await editor.undo()
  expect([textsNow(), editor.canUndo]).toEqual([['one', 'two', 'three'], false])

  await editor.delete(0)
  await store.changeLists(session.file, {
    translates: new Map([['de-x', [{ text: 'zwei' }, { text: '3' }]]]),
  })
  await editor.undo()
  expect([textsNow(), session.translates.size]).toEqual([['two', 'three'], 0])
  await editor.undo()
  expect(textsNow()).toEqual(['one', 'two', 'three'])
  await editor.redo()
  await editor.redo()
  await editor.delete(0)
  await editor.reset()
  expect([textsNow(), stored('translates')]).toMatchObject([
    ['two', 'three'],
    [['de-x', [{ text: 'zwei' }, {}]]],
  ])
  await editor.undo()
  expect([textsNow(), editor.canUndo]).toEqual([['three'], true])
  await editor.redo()
  expect(textsNow()).toEqual(['two', 'three'])
})

test('a translation that comes back with undo is shown again', async () => {
  const translates = [['de-x', [{ text: 'eins' }, { text: 'zwei' }, { text: 'drei' }]]]
  const { editor, store, session } = await openEditor({ translates })
  await store.changeLists(session.file, { transcript: [cue(1, 'all')], translates: new Map() })
  await store.persistSubtitleState(session.file, { subtitleMode: 'original', translateId: null })
  await editor.undo()
  expect([shownTranslation(session)?.[2], session.cues[2]?.text]).toEqual([{ text: 'drei' }, 'three\ndrei'])
})

test('what a new transcription has replaced comes back with undo, also when the recording was closed', async () => {
  const { editor, store, session, textsNow, stored } = await openEditor()
  const replaced = { transcriptInfo: [cue(1, 'corrected')], translates: [['de-x', [{ text: 'korrigiert' }]]] }
  const { fileId, transcript: transcriptInfo } = session
  const poor = [cue(1, 'poor')]
  eventBus.emit('media:transcript:updated', { fileId, transcriptInfo: poor, replaced })
  const replacedPoor = { transcriptInfo: poor, translates: [] }
  eventBus.emit('media:transcript:updated', { fileId, transcriptInfo, replaced: replacedPoor })
  await store.reloadFile(session.fileId)
  await editor.delete(0)
  await editor.undo()
  await editor.undo()
  expect(textsNow()).toEqual(['poor'])
  await editor.undo()
  expect([textsNow(), stored('translates'), editor.canUndo]).toEqual([
    ['corrected'],
    replaced.translates,
    false,
  ])
  await editor.redo()
  await editor.redo()
  expect([textsNow(), session.translates.size]).toEqual([['one', 'two', 'three'], 0])
})

test('what a job has replaced after its recording was closed comes back with undo', async () => {
  const { store, session, editor, stored } = await openEditor()
  const closeView = store.addView(session.file)
  await editor.delete(0)
  const job = { kind: 'segmentation', progress: 0, cancel() {} } as const
  await session.runJob(job, async () => {
    closeView()
    await store.changeLists(session.file, { transcript: [cue(1, 'two three')] }, { job })
  })
  await vi.waitFor(() => expect(store.getSession(session.fileId)).toBeNull())

  const opened = await store.hydrateFile(session.file)
  if (!opened) throw new Error('The recording has no session')
  await new CueEditor(opened, store).undo()
  expect(stored('transcriptInfo')).toEqual([cue(2, 'two'), cue(3, 'three')])
})

test('what cannot be stored comes back, with the form and what was typed', async () => {
  const saveFileData = vi.fn(async () => Promise.reject(new Error('The disk is full')))
  const { editor, textsNow } = await openEditor({}, { 'file.saveFileData': saveFileData })
  editor.openForm(1)
  editor.type({ text: 'corrected' })
  await editor.save()
  expect([textsNow(), editor.draft.text, editor.canUndo]).toEqual([
    ['one', 'two', 'three'],
    'corrected',
    false,
  ])
  expect(notices).toHaveBeenCalledExactlyOnceWith('Failed to save subtitle', new Error('The disk is full'))
})

test('matches are walked in a ring, and begin anew when they change', async () => {
  const { editor, session } = await openEditor()
  const finder = new CueFinder(session, editor)
  finder.toggle()
  finder.search({ text: 't' })
  finder.move(-1)
  expect([finder.matches, finder.currentIndex]).toEqual([[1, 2], 2])
  finder.move(1)
  expect(finder.currentIndex).toBe(1)
  finder.move(1)
  finder.search({ text: 'o' })
  expect(finder.currentIndex).toBe(0)
  runInAction(() => finder.toggle())
  expect(finder.matches).toEqual([])
})
