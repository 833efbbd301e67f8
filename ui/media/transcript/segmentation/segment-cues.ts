// Lets a model cut the cues of a recording into readable lines, and restores the original cues.
import { sumBy } from 'es-toolkit'
import { restoreError } from '../../../../base/errors/coded-error'
import { listSelectableServices, pickPreferredServiceModel } from '../../../common/ai-services'
import { customEvents, eventBus } from '../../../common/events'
import type { Sivu } from '../../../common/host'
import { loadAgentServices } from '../../../common/service-selector/agent-services'
import { storeMessage } from '../../../common/texts'
import { toast } from '../../../kit'
import type { MediaLists, MediaSubtitleSession } from '../../session/media-subtitle-session'
import type { ListChange, MediaSubtitleStore } from '../../session/media-subtitle-store'
import { readOriginalLists, toOriginalParts } from './original-lists'
import { SegmentationJob } from './segmentation-job'
import type { SegmentationSettings } from './segmentation-settings'

/**
 * Names just the two parts of the host that are used here, so a test or caller needn't supply the
 * rest.
 */
interface Services {
  host: Pick<Sivu, 'agent' | 'file'>
  mediaSubtitleStore: MediaSubtitleStore
}

/** Shows the result in a notice. After any failure the stored cues are unchanged. */
export async function segmentCues(
  services: Services,
  session: MediaSubtitleSession,
  settings: SegmentationSettings,
): Promise<void> {
  const { agent } = services.host
  // The new lines regroup the same words, so the length of the old texts is a fair estimate of the
  // answer's. For the cues 'one' and 'two' it is 6.
  const expectedChars = sumBy(session.transcript, ({ text }) => text.length)
  const job = new SegmentationJob(agent, session.fileId, settings.maxCharsPerLine, expectedChars)
  // Listening starts before the job runs, so the first piece of the answer isn't missed. Updates
  // of all chats come over this bus, hence the comparison with the job's id.
  const stopListening = eventBus.on(customEvents.updateChat, ({ chatId, fullMessage }) => {
    if (chatId === job.signalId) job.show(fullMessage)
  })
  try {
    reportResult(await session.runJob(job, () => replaceCues(services, session, settings, job)))
  } catch (error) {
    // The signal is checked rather than the kind of error, because a cancel can surface as an
    // abort error or as a failure of whatever was pending. Either way the user asked for it, so it
    // is told as a plain notice.
    if (job.signal.aborted) return void toast({ title: storeMessage('sivu2132', '智能重分句已取消') })
    console.error('The re-segmentation failed:', error)
    toast.error(storeMessage('sivu2128', '智能重分句失败'), error)
  } finally {
    // Also runs after the early return for a cancel. Without it each run would leave a listener on
    // the bus that holds its job.
    stopListening()
  }
}

export async function resetCues(
  { mediaSubtitleStore }: Services,
  { file }: MediaSubtitleSession,
  lists: MediaLists,
) {
  try {
    // No options are passed, so the stored originals are not written and stay available for
    // another reset.
    await storeLists(mediaSubtitleStore, file, lists)
    toast.success(storeMessage('sivu2126', '已恢复为原始字幕列表'))
  } catch (error) {
    toast.error(error)
  }
}

/**
 * A missing service is an ordinary outcome and not an exception, so it gets its own advice and
 * isn't logged as a failure. The other two say what the model worked from.
 */
type Outcome = 'no-service' | 'raw' | 'transcript'

async function replaceCues(
  { host, mediaSubtitleStore }: Services,
  { file, lists }: MediaSubtitleSession,
  { serviceId, modelId, maxCharsPerLine }: SegmentationSettings,
  job: SegmentationJob,
): Promise<Outcome> {
  const { signal, signalId } = job
  const usable = listSelectableServices(await loadAgentServices(host), 'chat', { requireAgentSupport: true })
  const chosen = pickPreferredServiceModel(usable, serviceId, modelId)
  if (!chosen) return 'no-service'
  // Read before anything is written, since the presence of originals decides later whether the
  // current lists must be kept as such.
  const originals = await readOriginalLists(host, file)
  const parts = await host.file.readFileData(file.path, 'transcriptInfo.raw', file.workspaceId)
  // The steps above don't take the signal, so a cancel during them takes effect here, before the
  // model is asked.
  signal.throwIfAborted()

  // The signal id ties three things together: this request, the chat updates that segmentCues
  // passes to the job, and the cancelChat request of the job.
  const reply = await host.agent.segmentTranscript({
    serviceId: chosen.service.id,
    modelId: chosen.model.id,
    signalId,
    rawPayload: parts['transcriptInfo.raw'],
    transcriptItems: lists.transcript,
    maxCharsPerLine,
  })
  // An answer may still arrive after a cancel. It is dropped here, and there is no further wait
  // between this check and the start of the write.
  signal.throwIfAborted()
  if (!reply.success) throw restoreError(reply.error, 'chatFailed')
  // Reached when the host reports an abort although this job's own signal wasn't aborted, as the
  // check above would have thrown otherwise.
  if (reply.data.aborted) throw new Error(storeMessage('sivu2132', '智能重分句已取消'))
  const { source, transcriptItems } = reply.data
  // A success without cues must not pass, since storing it would replace the whole transcript with
  // an empty list.
  if (!transcriptItems.length)
    throw new Error(storeMessage('sivu2139', 'AI 返回的重分句结果不完整或无法解析，请重试。'))
  // The translations belong to the old cues, so they are removed. The old lists are stored in the same write, so that
  // they can't be lost in between.
  const newLists = { transcript: transcriptItems, translates: new Map() }
  // The current lists become the originals on the first run only. After runs that turn [one, two]
  // into [joined] and then into [two], the originals are still [one, two].
  await storeLists(mediaSubtitleStore, file, newLists, {
    job,
    otherParts: originals ? [] : toOriginalParts(lists),
  })
  return source
}

async function storeLists(
  store: MediaSubtitleStore,
  file: MediaSubtitleSession['file'],
  lists: MediaLists,
  options?: ListChange,
) {
  // The lists go first: if that write fails, the display state stays untouched. The state then
  // drops its translation, because the id it names may have no lines in the new lists. A reset
  // therefore shows the original text too, even when it brings translations back.
  await store.changeLists(file, lists, options)
  await store.persistSubtitleState(file, { subtitleMode: 'original', translateId: null })
}

/**
 * Success has two texts because the source differs: 'raw' means the recording's raw transcription
 * was regrouped, the other that the current cues had to serve.
 */
function reportResult(outcome: Outcome) {
  if (outcome === 'no-service')
    return toast.error(
      storeMessage('sivu57', '请先选择 AI 服务和模型'),
      storeMessage('sivu2127', '请先选择一个支持智能体输出的问答服务与模型，再进行智能重分句。'),
    )
  toast.success(
    storeMessage('sivu2129', '智能重分句完成'),
    outcome === 'raw'
      ? storeMessage(
          'sivu2130',
          '已按原始转录时间片重组字幕。可在字幕列表中撤销；之后也可用“重置”恢复首次重分句前的字幕。',
        )
      : storeMessage(
          'sivu2131',
          '未找到原始转录切片，已基于当前字幕重新分句。可在字幕列表中撤销；之后也可用“重置”恢复首次重分句前的字幕。',
        ),
  )
}
