/*
 * Joins the screens of a wiki to the stores: getters derive what is shown from the selected wiki
 * and the library, setters change the learner's choices, and async actions hand these choices to
 * wikiStore and report the outcome as a toast. The actions read their input before the first
 * await, because the learner can go on choosing or select another wiki meanwhile. Open drafts live
 * in wikiStore.pageDrafts and so outlast a Workbench, while cancelled ones belong to the instance.
 * After another wiki is selected, enterWiki has to run, since showWiki leaves the page and the
 * workflow as they were.
 */
import { isEqual, uniq } from 'es-toolkit'
import { makeAutoObservable, runInAction } from 'mobx'
import { toSearchText } from '../../../base/search-text'
import type { Stores } from '../../common/inject'
import type { LibraryFileRecord } from '../../common/types'
import { toast } from '../../kit'
import {
  type EvidenceItem,
  type GenerationRequest,
  getLearningWorkflowDefinition,
  inferLearningTargets,
  inferLearningWorkflowId,
  type KnowledgeNode,
  type LearnerProfile,
  type LearningTargetId,
  type LearningWorkflowDefinition,
  type LearningWorkflowId,
  type PageDraft,
  type PracticeItem,
  type SubjectId,
  supportedWikiClassifies,
  type WikiPageRecord,
  type WikiRecord,
  type WikiSource,
} from '../record'
import { STOPPED } from '../store'
import type { Failed } from '../store/types'
import { buildRequestTitle } from '../views/codes'
import type { PracticeAnswer } from '../views/view-props'

export const DEFAULT_WIKI_NAME = '个人学习诊断'

/**
 * One shared array, so that the getters return the same reference as long as there is nothing. A
 * new [] each time would look like a change to MobX observers.
 */
const NONE: never[] = []
/**
 * Limits only the derived outputs. The learner can tick more.
 */
const MAX_RECOMMENDED_TARGETS = 4
/**
 * The order counts: a review_plan is preferred even if a diagnosis_report comes earlier in the
 * wiki.
 */
const FIRST_PAGE_KINDS = ['review_plan', 'diagnosis_report']

/**
 * The form supplies a string for each field. Blank ones become undefined in #briefOf before they
 * are stored.
 */
export interface ProfileDraft extends Required<LearnerProfile> {
  name: string
}

type WorkbenchStores = Pick<Stores, 'dataStore' | 'wikiStore' | 'workspaceStore' | 'settingStore'>

/** The learner's choices on the page of a wiki, and the actions of the page. Nothing of it is stored. */
export class Workbench {
  /** The chosen page. If it doesn't exist, a default page is shown. */
  pageId = ''
  /** While a form is open, a finished run doesn't switch to another page. */
  isEditing = false
  /**
   * Keeps savePage from running twice at once. The other actions don't look at it.
   */
  isSaving = false
  /** In a narrow window one panel is shown at a time. */
  narrowPanel: 'work' | 'content' = 'work'
  search = ''
  /**
   * Can hold files that the search hides at the moment. Read chosenFiles for those that an action
   * will use.
   */
  chosenFileIds: readonly string[] = []
  serviceId = ''
  /**
   * While it is empty, generate does nothing.
   */
  modelId = ''
  workflowId: LearningWorkflowId = 'textbook_deep_review'
  prompt = getLearningWorkflowDefinition().defaultPrompt
  /** Undefined until the learner selects outputs. Until then they follow the workflow and the request. */
  private tickedTargets: LearningTargetId[] | undefined
  private readonly stores: WorkbenchStores
  /** The cancelled draft of each page, with the page's text at that time. */
  readonly #cancelled = new Map<string, { draft: PageDraft; text: PageDraft }>()

  constructor(stores: WorkbenchStores) {
    this.stores = stores
    // The second type argument lets the private field be named in the overrides. With autoBind,
    // methods can be passed as event handlers without losing their object. MobX doesn't see
    // #cancelled, so a change to that map alone renders nothing.
    makeAutoObservable<this, 'stores'>(this, { stores: false }, { autoBind: true })
  }

  get wiki(): WikiRecord | undefined {
    return this.stores.wikiStore.selectedWiki
  }

  // Screens read these getters instead of the whole wiki, so that they render only when their own data changes.

  get wikiId(): string {
    return this.wiki?.wikiId ?? ''
  }

  get name(): string {
    // An empty name also gives the default, hence || and not ??.
    return this.wiki?.name || DEFAULT_WIKI_NAME
  }

  get description(): string | undefined {
    return this.wiki?.description
  }

  get sources(): readonly WikiSource[] {
    return this.wiki?.sources ?? NONE
  }

  get knowledgeNodes(): readonly KnowledgeNode[] {
    return this.wiki?.knowledgeNodes ?? NONE
  }

  get evidenceItems(): readonly EvidenceItem[] {
    return this.wiki?.evidenceItems ?? NONE
  }

  get practiceItems(): readonly PracticeItem[] {
    return this.wiki?.practiceItems ?? NONE
  }

  get pages(): readonly WikiPageRecord[] {
    return this.wiki?.pages ?? NONE
  }

  get requests(): readonly GenerationRequest[] {
    return this.wiki?.generationRequests ?? NONE
  }

  get subjectId(): SubjectId {
    // Also decides the subject of a new wiki, which thus takes over the first subject of the wiki
    // selected before.
    return this.wiki?.subjectIds[0] ?? 'math'
  }

  get page(): WikiPageRecord | undefined {
    const { pages } = this
    // The chosen page wins, then the first page of each preferred kind in turn, then the first
    // page at all. With no pages the result is undefined. A pageId that matches nothing is left as
    // it is.
    const chosen = pages.find(({ pageId }) => pageId === this.pageId)
    return (
      chosen ??
      FIRST_PAGE_KINDS.map((kind) => pages.find(({ pageKind }) => pageKind === kind)).find(Boolean) ??
      pages[0]
    )
  }

  /** All files that can be sources, regardless of the search. */
  get sourceFiles(): LibraryFileRecord[] {
    const { dataStore, workspaceStore } = this.stores
    // Without a current workspace, the files of all workspaces qualify.
    const workspaceId = workspaceStore.curWorkspace?.workspaceId
    return dataStore.originFileData.filter(
      (file) =>
        supportedWikiClassifies.includes(file.classify) && (!workspaceId || file.workspaceId === workspaceId),
    )
  }

  get candidateFiles(): LibraryFileRecord[] {
    // Both sides go through toSearchText, so that they are compared in the same form. A search of
    // blanks only counts as none.
    const search = toSearchText(this.search.trim())
    if (!search) return this.sourceFiles
    return this.sourceFiles.filter(({ name, description, classify, ext }) =>
      toSearchText([name, description, classify, ext].filter(Boolean).join(' ')).includes(search),
    )
  }

  /** The selected files, without those that the search hides. */
  get chosenFiles(): LibraryFileRecord[] {
    if (!this.chosenFileIds.length) return []
    const chosen = new Set(this.chosenFileIds)
    // The result has the library's order, not the order in which the files were chosen.
    return this.candidateFiles.filter(({ fileId }) => chosen.has(fileId))
  }

  get workflow(): LearningWorkflowDefinition {
    return getLearningWorkflowDefinition(this.workflowId)
  }

  get targetIds(): LearningTargetId[] {
    // An empty list counts as no choice, so unticking the last output brings the recommended ones
    // back.
    if (this.tickedTargets?.length) return this.tickedTargets
    const { recommendedTargets } = this.workflow
    const inferred = inferLearningTargets({ prompt: this.prompt })
    // The workflow's outputs come first and survive the cut. With three of them, one inferred
    // output still fits; with four, none does.
    return uniq([...recommendedTargets, ...inferred]).slice(0, MAX_RECOMMENDED_TARGETS)
  }

  showWiki(wikiId: string) {
    this.stores.wikiStore.setSelectedWiki(wikiId)
  }

  /**
   * Resets the page and the workflow after another wiki was selected. The workflow is that of the wiki's last request.
   */
  enterWiki() {
    const { generationRequests = [], workspaceIntent, learnerProfile } = this.wiki ?? {}
    // The method is passed as a bare callback, so pageDrafts.of has to work without its object.
    const unsaved = this.pages.find(this.stores.wikiStore.pageDrafts.of)
    const isChosen = this.pages.some(({ pageId }) => pageId === this.pageId)
    // A chosen page that this wiki has stays open, otherwise the first page with an unsaved draft.
    // An empty id leaves the choice to the page getter.
    this.openPage(isChosen ? this.pageId : (unsaved?.pageId ?? ''))
    this.narrowPanel = this.page ? 'content' : 'work'
    this.workflowId = getLearningWorkflowDefinition(
      generationRequests[0]?.workflowId ??
        inferLearningWorkflowId(workspaceIntent?.objective || learnerProfile?.goals || ''),
    ).id
    // Runs after the workflow is set, since the default comes from it. A request that the learner
    // has typed is kept.
    if (!this.prompt.trim()) this.prompt = this.workflow.defaultPrompt
  }

  showPage(pageId: string) {
    this.openPage(pageId)
    this.narrowPanel = 'content'
  }

  /** Shows a page, with its form if that was left open. */
  private openPage(pageId: string) {
    // Has to come first, because the page getter depends on it. For an unknown id, the draft of
    // the default page decides whether a form is open.
    this.pageId = pageId
    this.isEditing = Boolean(this.page && this.stores.wikiStore.pageDrafts.of(this.page))
  }

  setNarrowPanel(panel: Workbench['narrowPanel']) {
    this.narrowPanel = panel
  }

  editPage() {
    // Fixes the page, since a run that adds newer pages could otherwise replace it below the form.
    this.pageId = this.page?.pageId ?? ''
    this.isEditing = true
  }

  /** Returns the text for the page's form. A cancelled draft is offered again until the page's text changes. */
  draftOf(page: WikiPageRecord): PageDraft {
    // An open draft comes first, then a cancelled one, then the page's text. The texts are
    // compared by value, so a new record with the same text still matches.
    const text = textOf(page)
    const cancelled = this.#cancelled.get(page.pageId)
    const last = isEqual(cancelled?.text, text) ? cancelled?.draft : undefined
    return this.stores.wikiStore.pageDrafts.of(page) ?? last ?? text
  }

  keepDraft({ pageId }: WikiPageRecord, draft: PageDraft) {
    this.stores.wikiStore.pageDrafts.change(this.wikiId, pageId, draft)
  }

  cancelEditing(page: WikiPageRecord) {
    const { pageDrafts } = this.stores.wikiStore
    const draft = pageDrafts.of(page)
    this.isEditing = false
    // If nothing was typed, a draft from an earlier cancel stays available.
    if (!draft) return
    // Keeps the text below the draft too, so that draftOf can tell whether the page has changed
    // since.
    this.#cancelled.set(page.pageId, { draft, text: textOf(page) })
    pageDrafts.change(this.wikiId, page.pageId)
  }

  setSearch(search: string) {
    this.search = search
  }

  toggleFile(fileId: string) {
    this.chosenFileIds = toggled(this.chosenFileIds, fileId)
  }

  chooseService(serviceId: string, modelId: string) {
    this.serviceId = serviceId
    this.modelId = modelId
  }

  chooseWorkflow(workflowId: LearningWorkflowId) {
    this.workflowId = workflowId
    // Replaces even a typed request, and the ticks go too, so that the outputs follow the new
    // workflow.
    this.prompt = this.workflow.defaultPrompt
    this.tickedTargets = undefined
  }

  setPrompt(prompt: string) {
    this.prompt = prompt
  }

  toggleTarget(targetId: LearningTargetId) {
    // Starts from the shown outputs, not from the ticked ones: the first tick turns the
    // recommendation into the learner's own list, with one entry changed.
    this.tickedTargets = toggled(this.targetIds, targetId)
  }

  useRecommendedTargets() {
    this.tickedTargets = undefined
  }

  async createWiki(profile: ProfileDraft) {
    const { wikiStore, workspaceStore } = this.stores
    // Started before the fields below are reset, because it reads the chosen files from them.
    const creation = wikiStore.createWiki({
      ...this.#briefOf(profile),
      workspaceId: workspaceStore.curWorkspace?.workspaceId,
      subjectIds: [this.subjectId],
      files: this.chosenFiles,
      workspaceIntent: {
        domain: 'learning',
        objective: this.prompt.trim() || '根据资料生成可复习内容和练习。',
      },
    })
    const { chosenFileIds } = this
    // The new wiki is shown before it is stored. What the learner chooses from now on is meant for it.
    this.chosenFileIds = []
    this.pageId = ''
    if (await reportSaving('已创建学习知识库。', creation)) return
    runInAction(() => {
      // After a failure the old choice returns, unless the learner has chosen other files in the
      // meantime. This runs after an await and therefore needs an action of its own.
      if (!this.chosenFileIds.length) this.chosenFileIds = chosenFileIds
    })
  }

  async saveProfile(profile: ProfileDraft) {
    const { wiki } = this
    if (!wiki) return
    const { name, learnerProfile } = this.#briefOf(profile)
    // With neither a request nor goals, the wiki keeps its present objective.
    const objective = this.prompt.trim() || learnerProfile.goals || wiki.workspaceIntent?.objective
    await reportSaving(
      '学习档案已更新。',
      this.stores.wikiStore.updateBrief(wiki.wikiId, {
        name,
        learnerProfile,
        subjectIds: [this.subjectId],
        workspaceIntent: { domain: 'learning', objective },
      }),
    )
  }

  async attachChosenFiles() {
    // Taken before the ids are emptied, since the getter would then return an empty list.
    const { wiki, chosenFiles } = this
    if (!wiki || !chosenFiles.length) return
    this.chosenFileIds = []
    await reportSaving('已添加资料来源。', this.stores.wikiStore.attachFiles(wiki.wikiId, chosenFiles))
  }

  async prepareSources() {
    const { wiki } = this
    if (!wiki) return
    const { dataStore, wikiStore } = this.stores
    // Sources that are already indexed are left out.
    const openIds = wiki.sources.filter(({ status }) => status !== 'indexed').map(({ fileId }) => fileId)
    const result = await wikiStore.indexSources(wiki.wikiId, dataStore.originFileData, openIds)
    // The jobs return a failure as a result, while the saving calls reject. So this goes to
    // reportFailure, not to reportSaving.
    if (!result.success) return reportFailure(result)
    toast({ description: `已处理 ${result.processedCount} 个资料，失败 ${result.failedCount} 个。` })
  }

  async generate() {
    // Fixes the choices for the whole run. The learner can change them while it lasts.
    const { wiki, serviceId, modelId, workflowId, targetIds } = this
    if (!wiki || !modelId) return
    const { dataStore, wikiStore, workspaceStore, settingStore } = this.stores
    const prompt = this.prompt.trim() || this.workflow.defaultPrompt
    const result = await wikiStore.runGeneration(wiki.wikiId, {
      title: buildRequestTitle(prompt),
      prompt,
      workflowId,
      targetIds,
      serviceId,
      modelId,
      workspaceFiles: dataStore.originFileData,
      workspacePath: workspaceStore.curWorkspace?.path,
      retrieval: settingStore.settings.qaRetrieval,
    })
    if (!result.success) return reportFailure(result)
    // Compares the wiki of the run with the one selected now: the result must not pull the learner
    // away from another wiki or from an open form.
    if (result.pageId && !this.isEditing && this.wiki?.wikiId === wiki.wikiId) this.showPage(result.pageId)
    toast({ description: `已生成 ${result.pageIds.length} 个页面。` })
  }

  async reviewAnswers(pageId: string, answers: PracticeAnswer[]) {
    // Unlike generate, this goes ahead without a chosen model and passes the empty id on.
    const { wiki, serviceId, modelId } = this
    if (!wiki) return
    const { wikiStore, workspaceStore } = this.stores
    const result = await wikiStore.reviewPracticePack(wiki.wikiId, {
      pageId,
      answers,
      serviceId,
      modelId,
      workspacePath: workspaceStore.curWorkspace?.path,
    })
    if (!result.success) return reportFailure(result)
    const { reviewedCount, correctCount, unreviewedCount } = result
    const omission = unreviewedCount ? `有 ${unreviewedCount} 道题未评审。` : ''
    toast({ description: `已评审 ${reviewedCount} 道题，正确 ${correctCount} 道。${omission}` })
  }

  async savePage(page: WikiPageRecord, draft: PageDraft) {
    const { wiki } = this
    if (!wiki || this.isSaving) return
    this.isSaving = true
    // The title can't become blank, but the summary can be removed. A rejected save arrives here
    // as false, so the code below runs either way.
    const isStored = await reportSaving(
      '页面已保存。',
      this.stores.wikiStore.updatePage(wiki.wikiId, page.pageId, {
        title: draft.title.trim() || page.title,
        summary: draft.summary.trim() || undefined,
        content: draft.content.trim(),
      }),
    )
    runInAction(() => {
      this.isSaving = false
      // Closes the form only after a successful save, unless the page still has a draft. After a
      // failure isEditing stays true and the form remains.
      if (isStored) this.openPage(page.pageId)
    })
  }

  async deletePage({ pageId }: WikiPageRecord) {
    const { wiki } = this
    if (!wiki) return
    // The first other page in the list, not the neighbour of the deleted one. It is shown without
    // waiting for the deletion to be stored.
    const next = wiki.pages.find((page) => page.pageId !== pageId)
    const deletion = this.stores.wikiStore.deletePage(wiki.wikiId, pageId)
    this.openPage(next?.pageId ?? '')
    await reportSaving(undefined, deletion)
  }

  async deleteWiki() {
    // Without a success text, only a failure gives a notice.
    if (this.wiki) await reportSaving(undefined, this.stores.wikiStore.deleteWiki(this.wiki.wikiId))
  }

  /** An emptied name field keeps the wiki's current name. */
  #briefOf({ name, gradeLevel, examSystem, goals }: ProfileDraft) {
    // Optional fields that are blank become undefined, so goals of '  ' count as not given.
    return {
      name: name.trim() || this.name,
      learnerProfile: {
        gradeLevel: gradeLevel.trim() || undefined,
        examSystem: examSystem.trim() || undefined,
        goals: goals.trim() || undefined,
      },
    }
  }
}

/**
 * A missing summary becomes an empty string, as the form needs one. So a page without a summary
 * equals one with an empty summary when draftOf compares them.
 */
const textOf = ({ title, summary = '', content }: WikiPageRecord): PageDraft => ({ title, summary, content })

/**
 * Returns a new array and leaves the given one alone, which the callers rely on while they loop
 * over it. An added id goes to the end.
 */
const toggled = <Id>(ids: readonly Id[], id: Id): Id[] =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]

/** Shows a notice when the change is stored or has failed. Returns whether it is stored. */
async function reportSaving(success: string | undefined, saving: Promise<unknown>): Promise<boolean> {
  // The promise is already running when it is passed in. Only its rejection is caught here, not an
  // error thrown while the caller was still making it.
  try {
    await saving
    if (success) toast({ description: success })
    return true
  } catch (error) {
    toast.error('保存失败', error)
    return false
  }
}

/** A job that the learner has stopped needs no notice. */
function reportFailure(failed: Failed) {
  // A stop is recognised by its message alone, so the store has to return exactly STOPPED there.
  if (failed.message !== STOPPED) toast.error(failed)
}
