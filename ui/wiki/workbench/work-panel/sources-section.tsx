/*
 * Shows the way of a source from selection to readiness: files are chosen in the drawer, attached
 * to the wiki and then prepared by a job. Selection and sources belong to the workbench, so the
 * button here and the one in the drawer attach the same files. Sources that failed are listed with
 * their reason.
 */
import { Button } from '@mantine/core'
import { CircleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { canUseServiceWithApiKey, getServiceModelsByType } from '../../../common/ai-services'
import { customEvents, eventBus } from '../../../common/events'
import { useStores } from '../../../common/inject'
import { useAgentServices } from '../../../common/service-selector/agent-services'
import { Facts } from '../facts'
import { LearningSourcePickerSheet } from '../source-picker/source-picker'
import type { Workbench } from '../workbench'
import css from './work-panel.module.css'

/**
 * Attaching needs a wiki and a chosen file, preparing a wiki that is not busy. The loading sign is
 * kept for a job of kind `index`, so a wiki busy with something else disables the button without
 * it.
 */
export const SourcesSection = observer(function SourcesSection({ workbench }: { workbench: Workbench }) {
  const { wikiStore } = useStores()
  const [isPickerOpen, setPickerOpen] = useState(false)
  // The workbench's attachChosenFiles and prepareSources go to the buttons as bare functions, so
  // they have to work without being called on the workbench.
  const { wikiId, sources, candidateFiles, chosenFiles } = workbench
  return (
    <section>
      <h2>
        <span>
          资料来源<sup>{sources.length}</sup>
        </span>
      </h2>
      <Facts
        facts={[
          ['可选文件', candidateFiles.length],
          ['待接入', chosenFiles.length],
          ['已接入', sources.length],
        ]}
      />
      <div className={css.thirds}>
        <Button onClick={() => setPickerOpen(true)}>选择资料</Button>
        <Button disabled={!wikiId || !chosenFiles.length} onClick={workbench.attachChosenFiles}>
          添加选中
        </Button>
        <Button
          disabled={!wikiId || wikiStore.isWikiBusy(wikiId)}
          loading={wikiStore.jobOf(wikiId)?.kind === 'index'}
          onClick={workbench.prepareSources}
        >
          准备资料
        </Button>
      </div>
      {sources
        .filter(({ status }) => status === 'failed')
        .map(({ fileId, fileName, error, isMissing }) => (
          <p key={fileId} className={css.failed}>
            <CircleAlert size={14} />
            <span>
              {fileName || fileId} <em>{isMissing ? '文件缺失' : error}</em>
            </span>
          </p>
        ))}
      <MissingEmbeddingModel />
      <LearningSourcePickerSheet
        workbench={workbench}
        isOpen={isPickerOpen}
        onClose={() => setPickerOpen(false)}
      />
    </section>
  )
})

/** A warning that no embedding model is set up, without which no source can be indexed. */
function MissingEmbeddingModel() {
  // One service has to pass both tests. A usable service with chat models only, next to one with
  // embedding models that is not usable, still brings the warning.
  const { services } = useAgentServices()
  // A service without chat models counts as unavailable, but it can index sources.
  const canPrepare = services?.some(
    (service) => canUseServiceWithApiKey(service) && getServiceModelsByType(service, 'embedding').length > 0,
  )
  // While the services are loading, `canPrepare` is undefined too, so the first test keeps the
  // warning from appearing too early. A loaded, empty list gives false and does show it.
  if (!services || canPrepare) return null
  return (
    <div className={css.missing}>
      <span>没有可用的 Embedding 服务，无法准备资料。</span>
      <Button
        flex="none"
        size="xs"
        onClick={() => eventBus.emit(customEvents.showSetting, { tab: 'agentService' })}
      >
        配置服务
      </Button>
    </div>
  )
}
