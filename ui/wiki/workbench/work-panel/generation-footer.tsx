import { Button, Progress } from '@mantine/core'
import { Sparkles } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useStores } from '../../../common/inject'
import { ServiceSelector } from '../../../common/service-selector/service-selector'
import { titleWhenCut } from '../../../kit'
import type { WikiJob } from '../../store'
import type { Workbench } from '../workbench'
import css from './work-panel.module.css'

/** The model, the main button, and below them how far the work is or what the last request had to say. */
export const GenerationFooter = observer(function GenerationFooter({ workbench }: { workbench: Workbench }) {
  const { wikiStore } = useStores()
  const { wikiId, serviceId, modelId, requests } = workbench
  const job = wikiStore.jobOf(wikiId)
  const note = requests[0]?.note
  return (
    <footer className={css.footer}>
      <ServiceSelector
        requireAgentSupport
        className={css.service}
        selectedServiceId={serviceId}
        selectedModelId={modelId}
        onSelect={workbench.chooseService}
      />
      <Button
        variant="filled"
        leftSection={<Sparkles size={16} />}
        disabled={!wikiId || !modelId}
        loading={Boolean(job)}
        onClick={workbench.generate}
      >
        生成页面
      </Button>
      {job ? (
        <Job job={job} onStop={() => wikiStore.stopJob(wikiId)} />
      ) : (
        note && <small className={css.lastNote}>{note}</small>
      )}
    </footer>
  )
})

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
