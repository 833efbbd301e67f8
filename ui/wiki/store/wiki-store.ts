// The learning wikis of the workspace, and the jobs that run on them. Every change is shown at once, and its promise
// resolves when it is stored.
import { makeObservable, observable, reaction, runInAction } from 'mobx'
import { reasonOf } from '../../../base/errors/coded-error'
import { promiseWithSignal } from '../../../base/timeout'
import { describeError } from '../../common/errors/describe-error'
import type { Sivu } from '../../common/host'
import type { LibraryFileRecord } from '../../common/types'
import type { DataStore, WorkspaceSession } from '../../library'
import {
  buildSources,
  defaultSubjectIds,
  normalizeLearnerProfile,
  normalizePage,
  normalizeSubjectIds,
  normalizeWiki,
  normalizeWorkspaceIntent,
  type WikiPageRecord,
  type WikiRecord,
} from '../record'
import { DraftAnswers } from './draft-answers'
import { findSourcesToIndex, indexSources } from './index-sources'
import { PageDrafts } from './page-drafts'
import { findAnsweredItems, findNodesToTrain } from './practice'
import { endRunningWork } from './running-work'
import { getReadyFilesByIds, type ReadyFile, refreshSources, withFiles, withoutSource } from './sources'
import type {
  AskOptions,
  DiagnosisResult,
  GenerationOptions,
  GenerationResult,
  IndexResult,
  PagesResult,
  PracticeOptions,
  PracticeResult,
  ReadOptions,
  Result,
  ReviewOptions,
  ReviewResult,
  WikiDraft,
} from './types'
import { STOPPED, WikiJob, type WikiJobKind } from './wiki-job'
import { WikiList } from './wiki-list'

const NOT_FOUND = { success: false, message: 'Wiki not found' } as const
const NO_MODEL = { success: false, message: 'Select a chat service and model first' } as const

/** Loads the AI code on demand: its prompts and page writers are large, and most windows never need them. */
const loadAi = () => import('../ai')

const hasModel = ({ serviceId, modelId }: AskOptions) => Boolean(serviceId && modelId)

export class WikiStore {
  selectedWikiId = ''
  /** Whether loading the wikis of a workspace has ended, with or without success. */
  initialized = false
  /** The text in answer fields. */
  readonly answers: DraftAnswers
  readonly pageDrafts: PageDrafts

  readonly #host: Sivu
  readonly #wikis: WikiList
  readonly #jobs = observable.map<string, WikiJob>({}, { deep: false })

  constructor(
    host: Sivu,
    session: WorkspaceSession,
    library: Pick<DataStore, 'originFileData' | 'areFilesOpen'>,
  ) {
    this.#host = host
    this.#wikis = new WikiList(host, session, this.isWikiBusy)
    this.answers = new DraftAnswers(this.#wikis)
    this.pageDrafts = new PageDrafts(this.#wikis)
    makeObservable(this, { selectedWikiId: observable, initialized: observable })
    session.register({
      flush: () => Promise.all([this.answers.flush(), this.pageDrafts.flush()]),
      reload: () => this.#reload(),
      leave: () => this.#stopAll(),
      hasJobs: () => this.#jobs.size > 0,
      cancelJobs: () => this.#stopAll(),
    })
    reaction(
      () => library.areFilesOpen && this.#wikis.isOpen && library.originFileData,
      // The list itself reports changes that could not be stored.
      (files) => files && void this.syncWorkspaceState(files).catch(() => {}),
    )
  }

  get wikiData(): readonly WikiRecord[] {
    return this.#wikis.value
  }

  get selectedWiki(): WikiRecord | undefined {
    return this.#wikis.find(this.selectedWikiId) ?? this.wikiData[0]
  }

  setSelectedWiki(wikiId: string) {
    runInAction(() => {
      this.selectedWikiId = wikiId
    })
  }

  /** Returns the running job of the wiki, with its step and progress. */
  jobOf = (wikiId: string): WikiJob | undefined => this.#jobs.get(wikiId)

  isWikiBusy = (wikiId = ''): boolean => this.#jobs.has(wikiId.trim())

  /** Stops the wiki's job and cancels its running request. Finished steps are kept. */
  stopJob(wikiId: string) {
    const job = this.#jobs.get(wikiId)
    if (!job) return
    job.stop()
    runInAction(() => this.#jobs.delete(wikiId))
    const now = Date.now()
    // The list keeps and reports changes that could not be stored.
    this.#wikis.change(wikiId, (wiki) => endRunningWork(wiki, STOPPED, now)).catch(() => {})
  }

  async createWiki(draft: WikiDraft): Promise<WikiRecord> {
    const now = Date.now()
    const given = normalizeSubjectIds(draft.subjectIds)
    const subjectIds = given.length > 0 ? given : defaultSubjectIds
    const sources = buildSources(draft.files ?? [], subjectIds)
    const wiki = normalizeWiki({
      name: draft.name,
      workspaceId: draft.workspaceId,
      workspaceIntent: draft.workspaceIntent,
      description: draft.description || '上传试卷、作业、笔记和批改反馈，诊断薄弱点并生成针对训练。',
      learnerProfile: draft.learnerProfile,
      subjectIds,
      sourceFileIds: sources.map(({ fileId }) => fileId),
      sources,
      createdAt: now,
      updatedAt: now,
    })
    const saving = this.#wikis.add(wiki)
    this.setSelectedWiki(wiki.wikiId)
    await saving
    return wiki
  }

  async updateWiki(wikiId: string, patch: Partial<WikiRecord>): Promise<WikiRecord | undefined> {
    const subjectIds = normalizeSubjectIds(patch.subjectIds)
    return this.#change(wikiId, (wiki) => ({
      ...wiki,
      ...patch,
      workspaceIntent: patch.workspaceIntent
        ? normalizeWorkspaceIntent(patch.workspaceIntent)
        : wiki.workspaceIntent,
      learnerProfile: patch.learnerProfile
        ? normalizeLearnerProfile(patch.learnerProfile)
        : wiki.learnerProfile,
      subjectIds: subjectIds.length > 0 ? subjectIds : wiki.subjectIds,
    }))
  }

  updateBrief(
    wikiId: string,
    patch: Partial<Pick<WikiRecord, 'name' | 'learnerProfile' | 'subjectIds' | 'workspaceIntent'>>,
  ) {
    return this.updateWiki(wikiId, patch)
  }

  async deleteWiki(wikiId: string) {
    if (!this.#wikis.find(wikiId)) return
    this.stopJob(wikiId)
    const deletion = this.#wikis.remove(wikiId)
    if (this.selectedWikiId === wikiId) this.setSelectedWiki(this.wikiData[0]?.wikiId ?? '')
    await deletion
  }

  attachFiles = (wikiId: string, files: readonly LibraryFileRecord[]) =>
    this.#change(wikiId, (wiki) => withFiles(wiki, files))

  /** Part of the store's public interface; only tests call it so far. */
  removeSource(wikiId: string, fileId: string) {
    const now = Date.now()
    return this.#change(wikiId, (wiki) => withoutSource(wiki, fileId, now))
  }

  updatePage(wikiId: string, pageId: string, patch: Partial<WikiPageRecord>) {
    const now = Date.now()
    const isEdited = 'title' in patch || 'summary' in patch || 'content' in patch
    if (isEdited) this.pageDrafts.forget(pageId)
    return this.#change(wikiId, (wiki) => ({
      ...wiki,
      pages: wiki.pages.map((page) =>
        page.pageId === pageId
          ? normalizePage({
              ...page,
              ...(isEdited && { editedAt: now, draft: undefined }),
              ...patch,
              updatedAt: now,
            })
          : page,
      ),
    }))
  }

  /** Part of the store's public interface; only tests call it so far. */
  setPageStatus = (wikiId: string, pageId: string, status: WikiPageRecord['status']) =>
    this.updatePage(wikiId, pageId, { status })

  deletePage = (wikiId: string, pageId: string) =>
    this.#change(wikiId, (wiki) => ({ ...wiki, pages: wiki.pages.filter((page) => page.pageId !== pageId) }))

  /** Updates the sources of all wikis from the documents in the library. */
  async syncWorkspaceState(workspaceFiles: readonly LibraryFileRecord[], workspaceId?: string) {
    const files = new Map(
      workspaceFiles
        .filter((file) => !workspaceId || file.workspaceId === workspaceId)
        .map((file) => [file.fileId, file]),
    )
    const refresh = (wiki: WikiRecord) =>
      workspaceId && wiki.workspaceId && wiki.workspaceId !== workspaceId ? wiki : refreshSources(wiki, files)
    const changed = this.wikiData.some((wiki) => refresh(wiki) !== wiki)
    if (changed) await this.#wikis.changeAll(refresh)
    return { success: true, changed } as const
  }

  /** Indexes the given sources or, without ids, those that are not indexed yet. */
  async indexSources(
    wikiId: string,
    workspaceFiles: readonly LibraryFileRecord[],
    fileIds?: string[],
  ): Promise<Result<IndexResult>> {
    const wiki = this.#wikis.find(wikiId)
    if (!wiki) return NOT_FOUND
    const targets = findSourcesToIndex(wiki, fileIds)
    if (targets.length === 0) return { success: true, processedCount: 0, failedCount: 0, errors: [] }
    return this.#run(wikiId, 'index', '资料索引失败。', (job) =>
      indexSources(this.#host, job, targets, workspaceFiles),
    )
  }

  /** Writes the pages about the whole wiki again from its current data. Only tests call it so far. */
  async rebuildTemplatePages(wikiId: string): Promise<Result<{ pageIds: string[] }>> {
    const { rebuildPages } = await import('./rebuild-pages')
    const wiki = this.#wikis.find(wikiId)
    if (!wiki) return NOT_FOUND
    const now = Date.now()
    const rebuilt = rebuildPages(wiki, now)
    if (!rebuilt) return { success: false, message: '请先生成学习诊断。' }
    await this.#wikis.change(wikiId, (current) => rebuildPages(current, now)?.wiki ?? current)
    return { success: true, pageIds: rebuilt.pageIds }
  }

  /**
   * Finds weak points in exam papers, homework and notes, and writes the pages about them. Only tests call it so far.
   */
  generateDiagnosis(wikiId: string, options: ReadOptions): Promise<Result<DiagnosisResult>> {
    return this.#ask(wikiId, options, { kind: 'diagnosis', failed: '诊断失败' }, async (asker, files) =>
      (await loadAi()).diagnose(asker, files),
    )
  }

  /** Writes a review plan from retrieved passages. Only tests call it so far. */
  generateStudyPlan(wikiId: string, options: ReadOptions): Promise<Result<PagesResult>> {
    return this.#ask(
      wikiId,
      options,
      { kind: 'diagnosis', failed: '复习计划生成失败' },
      async (asker, files) => (await loadAi()).generateStudyPlan(asker, files),
    )
  }

  /** Runs a generation request of the learner: a need, a workflow and outputs become a group of pages. */
  runGeneration(wikiId: string, options: GenerationOptions): Promise<Result<GenerationResult>> {
    const texts = { kind: 'diagnosis', failed: '生成失败', noModel: '请先选择模型。' } as const
    return this.#ask(wikiId, options, texts, async (asker, files) =>
      (await loadAi()).runGeneration(asker, files),
    )
  }

  /** Writes questions about the weakest nodes. */
  async generatePractice(wikiId: string, options: PracticeOptions): Promise<Result<PracticeResult>> {
    const wiki = this.#wikis.find(wikiId)
    if (!wiki) return NOT_FOUND
    if (!hasModel(options)) return NO_MODEL
    const nodes = findNodesToTrain(wiki, options.nodeIds)
    if (nodes.length === 0) return { success: false, message: '请先生成学习诊断，或选择薄弱点。' }
    return this.#run(wikiId, 'practice', '训练生成失败', async (job) =>
      (await loadAi()).generatePractice({ host: this.#host, job, options }, nodes, options),
    )
  }

  /** Grades answers and updates the mastery of the nodes that they train. */
  async reviewPracticePack(wikiId: string, options: ReviewOptions): Promise<Result<ReviewResult>> {
    const wiki = this.#wikis.find(wikiId)
    if (!wiki) return NOT_FOUND
    if (!hasModel(options)) return NO_MODEL
    const page = wiki.pages.find(({ pageId }) => pageId === options.pageId)
    if (page?.pageKind !== 'practice_pack') return { success: false, message: 'Practice page not found' }
    const answered = findAnsweredItems(wiki, page, options.answers)
    if (answered.length === 0) return { success: false, message: '请至少提交一道题的作答。' }
    return this.#run(wikiId, 'review', '练习评审失败', async (job) => {
      await promiseWithSignal(this.answers.flush(), job.signal)
      const { reviewPractice } = await loadAi()
      return reviewPractice({ host: this.#host, job, options }, answered, page.pageId)
    })
  }

  /** Checks the model and the sources before anything is marked as running or stored. */
  async #ask<Options extends ReadOptions, T extends object>(
    wikiId: string,
    options: Options,
    { kind, failed, noModel }: { kind: WikiJobKind; failed: string; noModel?: string },
    work: (asker: { host: Sivu; job: WikiJob; options: Options }, files: ReadyFile[]) => Promise<T>,
  ): Promise<Result<T>> {
    const wiki = this.#wikis.find(wikiId)
    if (!wiki) return NOT_FOUND
    if (!hasModel(options)) return noModel ? { success: false, message: noModel } : NO_MODEL
    const files = getReadyFilesByIds(wiki, options.workspaceFiles, options.sourceFileIds)
    if (files.length === 0) return { success: false, message: '请先准备资料来源。' }
    return this.#run(wikiId, kind, failed, (job) => work({ host: this.#host, job, options }, files))
  }

  /** Changes a wiki, and returns the changed record when it is stored. */
  async #change(wikiId: string, update: (wiki: WikiRecord) => WikiRecord): Promise<WikiRecord | undefined> {
    if (!this.#wikis.find(wikiId)) return undefined
    await this.#wikis.change(wikiId, update)
    return this.#wikis.find(wikiId)
  }

  /**
   * Runs a job, one at a time for each wiki. After a failure, work that the record lists as running is marked as
   * failed.
   */
  async #run<T extends object>(
    wikiId: string,
    kind: WikiJobKind,
    fallback: string,
    work: (job: WikiJob) => Promise<T>,
  ): Promise<Result<T>> {
    if (this.isWikiBusy(wikiId)) return { success: false, message: '这个知识库还有任务在进行，请等它完成。' }
    const job = new WikiJob(wikiId, kind, this.#wikis)
    runInAction(() => this.#jobs.set(wikiId, job))
    try {
      return { success: true, ...(await work(job)) }
    } catch (error) {
      const message = describeError(error) || fallback
      const now = Date.now()
      // The list keeps and reports changes that could not be stored.
      if (!job.signal.aborted)
        await this.#wikis.change(wikiId, (wiki) => endRunningWork(wiki, message, now)).catch(() => {})
      const reason = reasonOf(error)
      return { success: false, message, ...(reason && { reason }) }
    } finally {
      if (this.#jobs.get(wikiId) === job) runInAction(() => this.#jobs.delete(wikiId))
    }
  }

  #stopAll() {
    for (const wikiId of [...this.#jobs.keys()]) this.stopJob(wikiId)
  }

  #reload() {
    this.answers.reload()
    runInAction(() => {
      this.initialized = true
      if (!this.#wikis.find(this.selectedWikiId)) this.selectedWikiId = this.wikiData[0]?.wikiId ?? ''
    })
  }
}
