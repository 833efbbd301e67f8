/*
 * Builds one static view from an optional wiki record: a heading, three facts and a list of
 * request cards. It holds no state and changes nothing. Without a wiki the same layout stays, with
 * texts that ask for one to be created, so each place that reads the record has a fallback.
 */
import { Badge } from '@mantine/core'
import type { GenerationRequest, WikiRecord } from '../../record'
import { getLearningWorkflowDefinition } from '../../record'
import { Facts } from '../facts'
import { DEFAULT_WIKI_NAME } from '../workbench'
import css from './content.module.css'

/**
 * Limits the cards only. The count in the heading covers the whole list, so 8 requests read as 8
 * above 6 cards.
 */
const MAX_REQUESTS = 6

/**
 * Request looks up its badge's color here by status and has no fallback, so a new status needs an
 * entry.
 */
const statusColors = { draft: 'gray', running: 'blue', completed: 'green', failed: 'red' }

/** Shown before the first page exists: explains how to begin, and lists earlier requests. */
export function LearningWorkbenchEmpty({ wiki }: { wiki?: WikiRecord }) {
  // A missing wiki and one without requests both become an empty list, which spares the code below
  // further null checks.
  const requests = wiki?.generationRequests ?? []
  // The first entry is taken as the most recent, so the list has to be kept newest first, also for
  // the cut to MAX_REQUESTS. With an empty list this is undefined.
  const [latest] = requests
  return (
    <div className={css.empty}>
      <div className={css.lead}>
        <div>
          <small>{wiki ? '学习工作台' : '学习工作台 · 未创建'}</small>
          <h1>{wiki ? `${wiki.name || DEFAULT_WIKI_NAME} · 待生成` : '先创建知识库'}</h1>
          <p>
            先接入资料，再选择这次的工作流。教材类资料会走长文结构抽取，试卷类资料会优先围绕失分证据和错因组织页面。
          </p>
        </div>
        <FirstPage />
      </div>
      <Facts
        facts={[
          ['资料状态', wiki ? sourceState(wiki) : '等待创建'],
          ['当前工作流', latest ? getLearningWorkflowDefinition(latest.workflowId).label : '尚未运行'],
          ['最近请求', latest?.title ?? '暂无'],
        ]}
      />
      <h2>
        生成请求历史<sup>{requests.length} 次</sup>
      </h2>
      <small>每次生成会按工作流和页面批次保留。</small>
      <div className={css.requests}>
        {requests.slice(0, MAX_REQUESTS).map((request) => (
          <Request key={request.requestId} request={request} />
        ))}
        {requests.length === 0 && <p>还没有生成请求。</p>}
      </div>
    </div>
  )
}

/**
 * Sources that failed or still wait count in the first number only: 3 sources with 2 indexed give
 * `3 个来源 / 2 已准备`.
 */
const sourceState = ({ sources }: WikiRecord) =>
  `${sources.length} 个来源 / ${sources.filter(({ status }) => status === 'indexed').length} 已准备`

/**
 * The label stored with the request wins over that of the workflow's definition, which serves when
 * the stored one is missing or empty.
 */
const Request = ({ request }: { request: GenerationRequest }) => (
  <article>
    <header>
      <b>{request.title}</b>
      <small>{request.workflowLabel || getLearningWorkflowDefinition(request.workflowId).label}</small>
      <Badge variant="light" color={statusColors[request.status]}>
        {request.status}
      </Badge>
    </header>
    <p>{request.prompt}</p>
  </article>
)

/** A picture of sources and a marker at the place of the first page. */
const FirstPage = () => (
  <svg width="216" height="104" viewBox="0 0 216 104" fill="none" aria-hidden="true">
    <g stroke="var(--line-strong)">
      <path d="M16.500 103V20.500H38.500V103M16.500 32.500H38.500M16.500 38.500H38.500M38.500 32.500H56.500V103" />
      <path d="M66.500 103V42.500H100L112.500 55V103M100 42.500V55H112.500M76 68.500H102M76 78.500H102M76 88.500H92" />
    </g>
    <path d="M128 103L134 14H200L194 103Z" fill="var(--marker)" />
    <path d="M148 40.500H184M147 52.500H183M146 64.500H168" stroke="var(--on-marker)" />
    <path d="M0 103.500H216" stroke="var(--ink)" />
  </svg>
)
