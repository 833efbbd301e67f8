/*
 * Edits a draft of the retrieval settings: the default switch, the embedding model, and the rerank
 * model with its candidate count. The controls read from the draft and write to it through
 * `change`, while nothing reaches the host until Save calls `store`. The draft comes from the
 * parent, so unsaved changes survive leaving this view.
 */
import { Button, NumberInput, Stack, Switch, Text } from '@mantine/core'
import { useId, useState } from 'react'
import {
  type AgentService,
  DEFAULT_RETRIEVAL_RERANK_TOP_N,
  listSearchServices,
} from '../../common/ai-services'
import { type TextPair, useText } from '../../common/texts'
import { FormHead, FormRow, FormRows, toast, useInnerPath } from '../../kit'
import type { SettingPageProps } from '../frame/page-props'
import { ModelChoice } from './model-choice'
import css from './retrieval-settings.module.css'
import type { RetrievalDraft } from './use-retrieval-draft'

interface RetrievalSettingsProps extends Pick<SettingPageProps, 'onPathChange'> {
  services: AgentService[]
  /**
   * Holds back the notes about missing services, which would be premature while the services are
   * still loading.
   */
  isLoading: boolean
  retrieval: RetrievalDraft
  onBack(): void
}

/**
 * Both texts are used twice: when a switch is turned on without any usable service, and when Save
 * finds a part switched on but incomplete.
 */
const noEmbedding: TextPair = ['sivu1979', '请先配置至少一个可用的 Embedding 服务与模型。']
const noRerank: TextPair = ['sivu1983', '当前没有可用的 Rerank 服务与模型。']

/**
 * Limits both the number field and the value written to the draft.
 */
const MAX_CANDIDATES = 20

/** The settings for finding the passages of documents that belong to a question. */
export function RetrievalSettings({ services, isLoading, retrieval, ...props }: RetrievalSettingsProps) {
  const t = useText()
  const id = useId()
  const title = t('sivu1975', '文档增强检索')
  useInnerPath(title, props.onBack, props.onPathChange)
  const [isBusy, setBusy] = useState(false)
  const { draft, isChanged, change } = retrieval
  const { embedding, rerank } = draft
  // These lists limit what can be picked, not what the draft may hold. Saving checks only that the
  // ids are filled in, so an earlier choice that is not listed now does not block it.
  const embedders = listSearchServices(services, 'embedding')
  const rerankers = listSearchServices(services, 'rerank')
  // Takes either a translated text or a caught error, so that refused and failed saves look the
  // same to the user.
  const refuse = (reason: unknown) => toast.error(t('sivu243', '保存失败'), reason)

  const save = async () => {
    // Each part is checked only while it is switched on. A rerank part with empty ids can
    // therefore be saved as long as it is off.
    if (draft.enabled && !(embedding.serviceId && embedding.modelId)) return refuse(t(...noEmbedding))
    if (rerank.enabled && !(rerank.serviceId && rerank.modelId)) return refuse(t(...noRerank))
    setBusy(true)
    try {
      // The success notice waits for the host. If storing fails, the error is shown and the draft
      // is not touched here, so the user can try again.
      await retrieval.store()
      toast({ description: t('sivu1989', '文档增强检索配置已保存。'), variant: 'success' })
    } catch (error) {
      refuse(error)
    } finally {
      // Runs after success and failure alike. Without it, a failed save would leave the button
      // disabled.
      setBusy(false)
    }
  }

  return (
    <>
      <div className={css.head}>
        <FormHead title={title}>
          <Text c="dimmed" size="xs" role="status">
            {isChanged ? t('sivu1990', '有未保存的更改') : t('sivu1991', '当前配置已保存')}
          </Text>
          <Button variant="filled" disabled={!isChanged || isBusy} onClick={save}>
            {t('sivu164', '保存')}
          </Button>
        </FormHead>
      </div>
      <Text c="dimmed" size="sm" mb={16}>
        {t('sivu1976', '为全局问答默认配置 Embedding 与 Rerank；仅在当前问答存在文档范围时生效。')}
      </Text>
      <FormRows>
        <FormRow label={t('sivu1977', '默认开启文档检索增强')} htmlFor={`${id}-enabled`}>
          <Switch
            id={`${id}-enabled`}
            mt={6}
            description={t(
              'sivu1978',
              '开启后，新建问答会默认启用 Embedding 召回；若已配置 Rerank，也会默认一起启用。',
            )}
            checked={draft.enabled}
            onChange={({ currentTarget: { checked } }) => {
              // Turning off is always possible. When turning on is refused, the draft stays
              // unchanged, and so the switch, which shows the draft, stays off.
              if (checked && !embedders.length) refuse(t(...noEmbedding))
              else change({ enabled: checked })
            }}
          />
        </FormRow>
        <FormRow label={t('sivu78', 'Embedding')}>
          <Stack gap={12} pt={6}>
            <Text c="dimmed" size="sm">
              {t('sivu1980', '用于召回与问题最相关的文档片段。')}
            </Text>
            <ModelChoice
              serviceLabel={t('sivu69', 'Embedding 服务')}
              servicePlaceholder={t('sivu75', '选择Embedding')}
              modelLabel={t('sivu77', '选择模型')}
              services={embedders}
              choice={embedding}
              onChange={(embedding) => change({ embedding })}
            />
            {!isLoading && !embedders.length && (
              <Text size="xs">
                {t(
                  'sivu1981',
                  '当前没有可用的 Embedding 服务。请先在下方服务列表中配置 SDK 地址、API Key 与 Embedding 模型。',
                )}
              </Text>
            )}
          </Stack>
        </FormRow>
        <FormRow label={t('sivu79', 'Rerank')} htmlFor={`${id}-rerank`}>
          <Stack gap={12} pt={6}>
            <Text c="dimmed" size="sm">
              {t('sivu1982', '用于对召回结果进行二次排序，提升问答命中质量。')}
            </Text>
            <Switch
              id={`${id}-rerank`}
              description={t('sivu1987', '关闭后，仅使用 Embedding 召回结果，不再进行二次排序。')}
              checked={rerank.enabled}
              onChange={({ currentTarget: { checked } }) => {
                // The spread carries the ids and `topN` along, so switching reranking off and on
                // again does not lose the choice.
                if (checked && !rerankers.length) refuse(t(...noRerank))
                else change({ rerank: { ...rerank, enabled: checked } })
              }}
            />
            <ModelChoice
              serviceLabel={t('sivu70', '重排服务')}
              servicePlaceholder={t('sivu70', '重排服务')}
              modelLabel={t('sivu76', '选择重排模型')}
              services={rerankers}
              choice={rerank}
              onChange={(choice) => change({ rerank: { ...rerank, ...choice } })}
            />
            <CandidateCount
              value={rerank.topN}
              onChange={(topN) => change({ rerank: { ...rerank, topN } })}
            />
            {!isLoading && !rerankers.length && (
              <Text size="xs">
                {t('sivu1985', '当前没有可用的 Rerank 服务。未配置时问答会只使用 Embedding 召回。')}
              </Text>
            )}
          </Stack>
        </FormRow>
      </FormRows>
    </>
  )
}

/** Shows the text as it is typed, even while it is not a valid number. */
function CandidateCount({ value, onChange }: { value: number; onChange(value: number): void }) {
  const t = useText()
  // Holds the text only while the field is being edited. Once it is undefined again, on blur, the
  // field shows the number from the draft.
  const [typed, setTyped] = useState<string | number>()
  return (
    <NumberInput
      label={t('sivu1984', '重排候选数')}
      w={160}
      min={1}
      max={MAX_CANDIDATES}
      clampBehavior="none"
      allowDecimal={false}
      value={typed ?? value}
      onChange={(typed) => {
        // The field shows the raw text while the draft gets the limited number. Typing 25 shows 25
        // but stores 20, 0 stores 1, and an empty field stores the default. Limiting the text
        // itself would get in the way of typing, for instance when the field is cleared first.
        setTyped(typed)
        const count = typed === '' ? DEFAULT_RETRIEVAL_RERANK_TOP_N : Number(typed)
        onChange(Math.min(MAX_CANDIDATES, Math.max(1, count)))
      }}
      onBlur={() => setTyped(undefined)}
    />
  )
}
