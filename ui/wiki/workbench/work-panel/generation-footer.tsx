/*
 * Starts and stops the generation of pages and reports on it. The wiki, service and model come
 * from the workbench, but the running job comes from the store. While there is a job, the main
 * button shows as loading and the job's step can be stopped; otherwise the newest request's note
 * is shown, marked if that request failed.
 */
import { Button, Progress } from '@mantine/core'
import { Sparkles } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { listSelectableServices } from '../../../common/ai-services'
import { useStores } from '../../../common/inject'
import { useAgentServices } from '../../../common/service-selector/agent-services'
import { ServiceSelector } from '../../../common/service-selector/service-selector'
import { titleWhenCut } from '../../../kit'
import type { WikiJob } from '../../store'
import type { Workbench } from '../workbench'
import css from './work-panel.module.css'

/** Every generation step is a request to the agent. */
const agentNeeds = { requireAgentSupport: true }

/** The model, the main button, and below them the progress or the last request's message. */
export const GenerationFooter = observer(function GenerationFooter({ workbench }: { workbench: Workbench }) {
  const { wikiStore } = useStores()
  const { wikiId, serviceId, modelId, requests } = workbench
  // This can be any job of the wiki, also one of kind `index` that prepares sources, and it keeps
  // the main button loading too.
  const job = wikiStore.jobOf(wikiId)
  const [latest] = requests
  const { services } = useAgentServices()
  // Until the services are loaded, one is assumed to exist, so the warning does not flash up at
  // the start. A loaded but empty list counts as none.
  const hasService = !services || listSelectableServices(services, 'chat', agentNeeds).length > 0
  return (
    <footer className={css.footer}>
      <ServiceSelector
        {...agentNeeds}
        className={css.service}
        selectedServiceId={serviceId}
        selectedModelId={modelId}
        onSelect={workbench.chooseService}
      />
      <Button
        variant="filled"
        leftSection={<Sparkles size={16} />}
        disabled={!wikiId || !modelId || !hasService}
        loading={Boolean(job)}
        onClick={workbench.generate}
      >
        生成页面
      </Button>
      {!hasService && <small className={css.lastNote}>没有支持 Agent 的 AI 服务，请先配置服务。</small>}
      {job && <Job job={job} onStop={() => wikiStore.stopJob(wikiId)} />}
      {!job && latest?.note && (
        <small className={css.lastNote} data-is-failed={latest.status === 'failed' || undefined}>
          {latest.note}
        </small>
      )}
    </footer>
  )
})

/**
 * Progress is a share that the bar needs as a percentage: 0.35 becomes 35. Undefined leaves the
 * bar out, while 0 shows an empty one.
 */
const Job = observer(function Job({ job, onStop }: { job: WikiJob; onStop(): void }) {
  return (
    <div className={css.job} role="status">
      <span {...titleWhenCut}>{job.step}</span>
      {job.progress !== undefined && <Progress aria-label={job.step} value={job.progress * 100} />}
      <Button size="xs" onClick={onStop}>
        停止
      </Button>
    </div>
  )
})
