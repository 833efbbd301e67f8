/*
 * Checks `TranscriptStates` against a fake host that answers by path. One list of files leads to
 * each final status, a second check of the same list must cause no requests, and an event then
 * changes a status without any read.
 */
import { expect, test } from 'vitest'
import { eventBus } from '../../common/events'
import type { LibraryFileRecord } from '../../common/types'
import { fakeHost } from '../../dev/fake-host'
import { TranscriptStates } from './transcript-states'

/**
 * Only an undefined `path` gets the default, so passing '' makes a recording without a path.
 */
const file = (fileId: string, classify: LibraryFileRecord['classify'] = 'media', path = `/${fileId}`) => ({
  fileId,
  classify,
  path,
  name: fileId,
})

test('looks at the transcript of every recording once, and follows new ones', async () => {
  const { host, requests } = fakeHost({
    'file.readFileData'(path) {
      if (path === '/damaged') throw new Error('unreadable')
      // '/none' is not in the table and yields undefined, which counts like the empty list of
      // '/empty': the file was read, but has no transcript.
      return { transcriptInfo: { '/done': [{ text: '一' }], '/empty': [] }[path] }
    },
  })
  const transcripts = new TranscriptStates(host)
  const files = [
    file('done'),
    file('empty'),
    file('none'),
    file('damaged'),
    file('lost', 'media', ''),
    file('x', 'pdf'),
  ]
  await transcripts.checkNew(files)
  expect(files.map(({ fileId }) => transcripts.statusOf(fileId))).toEqual([
    ...['ready', 'needs_transcript', 'needs_transcript', 'missing', 'missing', undefined],
  ])

  const readCount = requests.length
  await transcripts.checkNew(files)
  expect(requests).toHaveLength(readCount)

  const stop = transcripts.followTranscriptions()
  // The list in the event is empty, yet the status becomes 'ready', since the listener looks only
  // at the id.
  eventBus.emit('media:transcript:updated', { fileId: 'none', transcriptInfo: [] })
  expect(transcripts.statusOf('none')).toBe('ready')
  stop()
})
