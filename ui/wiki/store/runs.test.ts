// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { RetrieveContextsRequest, StreamChatRequest } from '../../../bridge/ai'
import type { LearningWorkflowId } from '../record'
import { failWith, replyWith, ScriptedModel } from '../testing/scripted-model'
import { openWikis } from '../testing/wiki-window'

const indexed = (fileId: string) => ({ fileId, status: 'indexed', lastIndexedAt: Date.now() })
/**
 * Spread into the options of each run. Tests blank one of the ids to provoke a refusal.
 */
const model = { serviceId: 's', modelId: 'm' }

/**
 * Opens a wiki whose file "a" has one chapter in each fragment. The text differs between calls, since answers are
 * cached.
 */
async function openLearning(chapterCount = 3) {
  const scripted = new ScriptedModel()
  const book = Array.from(
    { length: chapterCount },
    (_, index) => `第 ${index + 1} 章 ${crypto.randomUUID()} ${'x'.repeat(7000)}`,
  ).join('\n\n')
  const wiki = { wikiId: 'w', sourceFileIds: ['a', 'b'], sources: [indexed('a'), indexed('b')] }
  // Only file "a" has text. File "b" is a source too, but its content is null, so the fragments
  // counted below all come from "a".
  const window = await openWikis([wiki], {
    ...scripted.answers,
    'file.readFileData': (path) => ({ content: path.includes('/a/') ? book : null }),
  })
  const { store, files, onDisk } = window
  // `more` is spread last, so a test can override any of the defaults.
  const run = (workflowId: LearningWorkflowId, more = {}) =>
    store.runGeneration('w', { ...model, prompt: '开始', workflowId, workspaceFiles: files(), ...more })
  // Reads the titles from what is stored, not from the state in memory.
  const titles = () => onDisk().pages.map(({ title }) => title)
  return { ...window, scripted, run, titles }
}

/**
 * The payload becomes JSON text so that a test can search it at any depth. Expected strings may
 * therefore contain quoted keys.
 */
const payloadOf = (request?: StreamChatRequest) => JSON.stringify(request?.contextPayload)

test('a textbook is read to its end, and becomes a group of pages', async () => {
  const { scripted, run, onDisk, titles } = await openLearning()
  const result = await run('textbook_deep_review', { title: '第一轮' })
  // Three chapters make three fragments with one question each. One question then joins the
  // chapters and one writes the sections, five in all.
  expect(scripted.asked).toEqual([...Array(3).fill('chapterCandidates'), 'chapters', 'sections'])
  expect(payloadOf(scripted.questions[2])).toContain('第 3 章')
  // The last chapter must get through to the question that writes the sections, not merely be
  // read.
  expect(payloadOf(scripted.questions[4])).toContain('"title":"第 3 章"')
  // Two pages cover the whole request, and each of the two sections adds a review page and a
  // practice page. These six are the processedCount below.
  expect(titles()).toEqual([
    '核心要点总结',
    '复习路线',
    ...['分数 · 复习页', '分数 · 配套练习', '方程 · 复习页', '方程 · 配套练习'],
  ])
  const { pages, generationRequests, lastRun, practiceItems } = onDisk()
  expect(result).toMatchObject({ success: true, pageIds: pages.map(({ pageId }) => pageId) })
  // Comparing sets proves that every page carries the title given to the run, and no other.
  expect(new Set(pages.map(({ pageGroupTitle }) => pageGroupTitle))).toEqual(new Set(['第一轮']))
  expect(generationRequests.map(({ status, note }) => [status, note])).toEqual([['completed', undefined]])
  expect(lastRun).toMatchObject({ status: 'completed', processedCount: 6, failedCount: 0 })
  expect(practiceItems.every(({ knowledgeNodeIds }) => knowledgeNodeIds.length === 1)).toBe(true)
})

test('a service that fails in the middle of a book ends the run, and the next one goes on from there', async () => {
  const { scripted, run, onDisk } = await openLearning(5)
  let count = 0
  // The counter goes on rising over both runs, so only the fourth question fails and the second
  // run isn't disturbed.
  scripted.change = () => (++count === 4 ? failWith('Provider request failed (429): Slow down') : undefined)
  expect(await run('textbook_deep_review')).toEqual({
    success: false,
    message: 'Provider request failed (429): Slow down',
  })
  // Fragment 5 was not asked about after fragment 4 had failed.
  expect(scripted.questions).toHaveLength(4)
  expect(onDisk()).toMatchObject({
    pages: [],
    lastRun: { status: 'failed' },
    generationRequests: [{ status: 'failed', note: 'Provider request failed (429): Slow down' }],
  })
  await run('textbook_deep_review')
  // The answers for the first three fragments come from the cache. Only fragments 4 and 5 are
  // asked again, followed by the two closing questions.
  expect(scripted.asked.slice(4)).toEqual(['chapterCandidates', 'chapterCandidates', 'chapters', 'sections'])
})

test('fragments without a usable answer are left out, and the learner is told', async () => {
  // So many chapters that only the beginning of the book is read, which the note has to mention.
  const { scripted, run, onDisk, store, files } = await openLearning(26)
  await store.attachFiles('w', files())
  // The code "unusable-answer" makes the difference: such a failure costs one fragment, while the
  // provider's error in the test above ends the run.
  scripted.change = (question, request) =>
    question === 'chapterCandidates' && request.contextPayload?.chunkIndex === 2
      ? failWith('Nothing usable', 'unusable-answer')
      : undefined
  expect(await run('textbook_deep_review')).toMatchObject({ success: true })
  expect(onDisk().generationRequests[0]?.note).toBe('有 1 个片段未能读取。只精读了开头部分：a。')
  // Counts the one unread fragment. The part of the book beyond the limit appears in the note
  // only.
  expect(onDisk().lastRun).toMatchObject({ status: 'completed', failedCount: 1 })
})

test('Stop cancels the request under way and sends no other', async () => {
  const { scripted, run, onDisk, store, session } = await openLearning()
  // The answer never arrives, so nothing but Stop can end this run.
  scripted.change = () => new Promise(() => {})
  const running = run('textbook_deep_review')
  // Stopping earlier would prove nothing, as there would be no request to cancel.
  await vi.waitFor(() => expect(scripted.questions).toHaveLength(1))
  expect(store.jobOf('w')?.step).toBe('精读 a 1/3')
  store.stopJob('w')
  // The wiki is free at once, even before the promise of the run has resolved.
  expect(store.isWikiBusy('w')).toBe(false)
  expect(await running).toEqual({ success: false, message: '已停止。' })
  // The failure has to be written before the disk is read below.
  await session.flush()
  expect(scripted.cancelled).toEqual([scripted.questions[0]?.signalId])
  expect(scripted.questions).toHaveLength(1)
  expect(onDisk().generationRequests).toMatchObject([{ status: 'failed', note: '已停止。' }])
})

test('Stop also ends the search in the sources, for which whole books may be embedded', async () => {
  const scripted = new ScriptedModel()
  // The search never ends by itself. The mock records its request, from which the signal id is
  // read below.
  const search = vi.fn((_: RetrieveContextsRequest) => new Promise<never>(() => {}))
  const { store, files } = await openWikis([{ wikiId: 'w', sourceFileIds: ['a'], sources: [indexed('a')] }], {
    ...scripted.answers,
    'plugin.retrieveContexts': search,
  })
  // The promise is not awaited, since the search holds it up until Stop.
  void store.generateStudyPlan('w', { ...model, workspaceFiles: files() })
  await vi.waitFor(() => expect(search).toHaveBeenCalled())
  store.stopJob('w')
  expect(scripted.cancelled).toEqual([search.mock.lastCall?.[0].signalId])
})

test('an exam paper gives a diagnosis and questions; a second run leaves what the learner has written', async () => {
  const { scripted, run, onDisk, titles, store } = await openLearning()
  await run('exam_diagnosis', { targetIds: ['diagnosis'] })
  await run('key_points_digest')
  // This request serves as the control: its pages and nodes must survive the second diagnosis.
  const [digest] = onDisk().generationRequests
  // Saving a text marks the page as edited, so the next report can't simply replace it.
  await store.updatePage('w', 'w-diagnosis_report', { content: '我的总结' })
  const historyOf = () => onDisk().knowledgeNodes.find(({ title }) => title === '分数加法')?.masteryHistory
  expect(historyOf()).toHaveLength(1)

  scripted.change = (question) =>
    question === 'sections'
      ? replyWith({ structuredOutput: { sections: [{ sectionTitle: '错题', summary: '通分' }] } })
      : undefined
  expect(await run('exam_diagnosis')).toMatchObject({ success: true })
  // The second diagnosis finds the same weak point and extends the history of its node from one
  // entry to two.
  expect(historyOf()).toHaveLength(2)
  const pageIds = onDisk().pages.map(({ pageId }) => pageId)
  expect(pageIds).toEqual(expect.arrayContaining(digest?.generatedPageIds ?? []))
  // One is the new report, the other the edited page, which stays under its old title as a note.
  expect(titles().filter((title) => title === '期中诊断')).toHaveLength(2)
  expect(onDisk().pages.find(({ content }) => content === '我的总结')).toMatchObject({
    pageKind: 'manual_note',
  })
  const pack = onDisk().pages.find(({ pageId }) => pageId === 'w-practice_pack')
  // Requests are stored newest first, so this is the one from the second diagnosis.
  const [latest] = onDisk().generationRequests
  expect(pack).toMatchObject({ practiceItemIds: { length: 4 }, requestId: latest?.requestId })
  // A new diagnosis leaves the nodes that came from sections of another request.
  expect(onDisk().knowledgeNodes.some(({ requestId }) => requestId === digest?.requestId)).toBe(true)
})

test('a full disk ends a run before anything is asked, and the failure is stored when there is room', async () => {
  const { scripted, run, onDisk, session, library, store } = await openLearning()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { wikis } = library.shelf('A')
  // Each write to the shelf now fails, as on a full disk.
  const write = vi.spyOn(wikis, 'set').mockImplementation(() => {
    throw new Error('No space left')
  })
  expect(await run('textbook_deep_review')).toEqual({ success: false, message: 'No space left' })
  // No question was sent, the wiki isn't left busy, and the session knows that something is not
  // stored.
  expect([scripted.questions.length, store.isWikiBusy('w'), session.isInDanger]).toEqual([0, false, true])
  write.mockRestore()
  // With room again, flushing alone stores the failure, without another run.
  await session.flush()
  expect(onDisk().generationRequests).toMatchObject([{ status: 'failed', note: 'No space left' }])
})

test('what is missing for a run is said before anything is marked', async () => {
  const { store, files, onDisk } = await openLearning()
  const options = { ...model, prompt: '', workflowId: 'exam_diagnosis' as const, workspaceFiles: files() }
  // The calls run one after the other, and each lacks something different. A call that succeeded
  // by mistake would give false in place of its message.
  const messages = [
    await store.runGeneration('gone', options),
    await store.runGeneration('w', { ...options, modelId: '' }),
    await store.runGeneration('w', { ...options, sourceFileIds: ['c'] }),
    await store.generateDiagnosis('w', { ...options, serviceId: '' }),
    await store.generatePractice('w', model),
    await store.reviewPracticePack('w', { ...model, pageId: 'none', answers: [] }),
    await store.rebuildTemplatePages('w'),
  ].map((result) => !result.success && result.message)
  expect(messages).toEqual([
    'Wiki not found',
    '请先选择模型。',
    '请先准备资料来源。',
    'Select a chat service and model first',
    '请先生成学习诊断，或选择薄弱点。',
    'Practice page not found',
    '请先生成学习诊断。',
  ])
  // None of the seven refused calls may leave a trace of a run.
  expect(onDisk().lastRun).toBeUndefined()
})

// Each row names the question whose answer is replaced, the empty result that it gets and the
// message expected from it.
test.each([
  ['a diagnosis without weak points', 'knowledgeNodes', { knowledgeNodes: [] }, '诊断结果为空。'],
  [
    'sections without content',
    'sections',
    { sections: [{ sectionTitle: '空' }] },
    '没有生成可用的小节内容。',
  ],
] as const)('%s fails the run and changes no page', async (_name, question, structuredOutput, message) => {
  const { scripted, run, onDisk } = await openLearning()
  scripted.change = (asked) => (asked === question ? replyWith({ structuredOutput }) : undefined)
  // The output is chosen so that the replaced question is really asked.
  const targetIds = question === 'sections' ? ['section_review'] : ['diagnosis']
  expect(await run('exam_diagnosis', { targetIds })).toEqual({ success: false, message })
  expect(onDisk()).toMatchObject({ pages: [], knowledgeNodes: [], evidenceItems: [] })
})

test('a study plan stands for the whole wiki', async () => {
  const { store, files, titles } = await openLearning()
  // The ids consist of the wiki's id and the page kind, so there is one such page of each kind for
  // a wiki.
  expect(await store.generateStudyPlan('w', { ...model, workspaceFiles: files() })).toMatchObject({
    pageIds: ['w-review_plan', 'w-key_points_summary'],
  })
  expect(titles()).toEqual(['两周计划', '核心考点总结'])
})

/**
 * Opens a wiki with a diagnosis and four ungraded questions, and returns helpers that type and
 * submit answers by index.
 */
async function openPractice() {
  const learning = await openLearning()
  await learning.run('exam_diagnosis', { targetIds: ['diagnosis'] })
  const { store, onDisk, scripted } = learning
  await store.generatePractice('w', model)
  // Empties the list in place, so that tests count only the questions asked for grading.
  scripted.questions.length = 0
  const ids = onDisk().practiceItems.map(({ practiceId }) => practiceId)
  const answer = (id: string | undefined, text: string) => store.answers.type('w', id ?? '', text)
  // Submits what the answer fields show, including spaces around the text. An index without a
  // question gives an empty id and answer, which are dropped before grading.
  const review = (...indexes: number[]) =>
    store.reviewPracticePack('w', {
      ...model,
      pageId: 'w-practice_pack',
      answers: indexes.map((index) => {
        const item = onDisk().practiceItems[index]
        return { practiceId: item?.practiceId ?? '', answer: item ? store.answers.textOf(item) : '' }
      }),
    })
  return { ...learning, ids, answer, review }
}

test('an answer that has its grade is not graded again beside a new one', async () => {
  const { ids, answer, review, onDisk } = await openPractice()
  answer(ids[0], '5/6')
  await review(0)
  answer(ids[1], '1/2')
  // Both answers are submitted, but the first equals its graded text and is left out. Each of the
  // two questions thus ends with one attempt.
  expect(await review(0, 1)).toMatchObject({ success: true, reviewedCount: 1 })
  expect(onDisk().practiceItems.map(({ attemptCount }) => attemptCount)).toEqual([1, 1, 0, 0])
})

test('a grade moves the mastery and rebuilds the pages, and leaves the answers that were not sent', async () => {
  const { ids, answer, review, onDisk, store } = await openPractice()
  const masteryOf = () => onDisk().knowledgeNodes.find(({ title }) => title === '分数加法')?.masteryScore ?? 0
  const before = masteryOf()
  // The spaces show the difference between the graded answer, which is trimmed, and the field,
  // which keeps what was typed.
  answer(ids[0], ' 5/6 ')
  // Typed but not submitted, so it has to survive the grading of the other answer as a draft.
  answer(ids[1], 'half an ans')
  expect(await review(0)).toMatchObject({
    success: true,
    reviewedCount: 1,
    correctCount: 1,
    unreviewedCount: 0,
  })
  expect(masteryOf()).toBeGreaterThan(before)
  expect(onDisk().practiceItems).toMatchObject([
    { submittedAnswer: '5/6', status: 'completed', attemptCount: 1 },
    { draftAnswer: 'half an ans', status: 'generated' },
    {},
    {},
  ])
  const [first] = onDisk().practiceItems
  // A graded answer is no longer a draft. The field still shows the typed text, because
  // DraftAnswers keeps it in memory.
  expect(first).not.toHaveProperty('draftAnswer')
  expect(first && store.answers.textOf(first)).toBe(' 5/6 ')
  // The rebuilt page still lists the four questions in their old order, graded or not.
  expect(onDisk().pages.find(({ pageId }) => pageId === 'w-practice_pack')?.practiceItemIds).toEqual(ids)
})

test('only verdicts about submitted answers count', async () => {
  const { ids, answer, review, onDisk, scripted } = await openPractice()
  // All four questions have text, but reviewWith submits only the first three.
  for (const id of ids) answer(id, 'x')
  const reviewWith = (results: object[]) => {
    scripted.change = () => replyWith({ text: JSON.stringify({ results }) })
    return review(0, 1, 2)
  }
  const before = onDisk()
  // One verdict is for an unknown question and the other doesn't say whether the answer is
  // correct. Nothing usable remains, so the review fails and the mastery stays as it was.
  expect(await reviewWith([{ practiceId: 'invented', isCorrect: true }, { practiceId: ids[0] }])).toEqual({
    success: false,
    message: '练习评审结果为空。',
  })
  expect(onDisk().knowledgeNodes).toEqual(before.knowledgeNodes)
  // Only the first verdict counts, as "0.2" can be read as a number. "high" can't, and the last
  // question was not submitted. One of three answers is graded, which leaves two unreviewed.
  expect(
    await reviewWith([
      { practiceId: ids[0], isCorrect: false, score: '0.2' },
      { practiceId: ids[1], isCorrect: true, score: 'high' },
      { practiceId: ids[3], isCorrect: true, score: 1 },
    ]),
  ).toMatchObject({ reviewedCount: 1, correctCount: 0, unreviewedCount: 2 })
  // Answers without an accepted verdict keep their drafts, so the learner can submit them again.
  expect(onDisk().practiceItems.map(({ draftAnswer, lastScore }) => [draftAnswer, lastScore])).toEqual([
    [undefined, 0.2],
    ...Array(3).fill(['x', undefined]),
  ])
})

test('long answers are graded in several questions, none of them cut', async () => {
  const { ids, answer, review, scripted } = await openPractice()
  // Three answers of 20,000 characters and one of 40,000 are too much for a single question. Four
  // questions are expected, one for each answer.
  for (const id of ids) answer(id, 'y'.repeat(20_000))
  answer(ids[3], 'z'.repeat(40_000))
  expect(await review(0, 1, 2, 3)).toMatchObject({ reviewedCount: 4 })
  expect(scripted.questions).toHaveLength(4)
  // The limit sent with each question must exceed the length of its payload, or the end would be
  // cut off. A missing limit counts as 0 and fails the test.
  for (const { contextPayload, contextMaxChars = 0 } of scripted.questions)
    expect(contextMaxChars).toBeGreaterThan(JSON.stringify(contextPayload).length)
})
