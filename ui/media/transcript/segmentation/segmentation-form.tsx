/*
 * Lets the user pick a service, a model and a line length, and starts or undoes a re-segmentation.
 * The service and model are remembered as soon as they are chosen, while the typed length stays
 * local until the form is submitted. Starting and resetting both close the form first and leave
 * the work running without it, since segmentCues and resetCues report their own results. The
 * originals are read in the background and decide whether a reset is offered.
 */
import { Button, NumberInput } from '@mantine/core'
import { observer } from 'mobx-react-lite'
import { useEffect, useId, useState } from 'react'
import { host } from '../../../common/host'
import { useStores } from '../../../common/inject'
import { ServiceSelector } from '../../../common/service-selector/service-selector'
import { useText } from '../../../common/texts'
import type { MediaLists, MediaSubtitleSession } from '../../session/media-subtitle-session'
import { readOriginalLists } from './original-lists'
import { resetCues, segmentCues } from './segment-cues'
import css from './segmentation.module.css'
import { readSegmentationSettings, rememberSegmentationSettings } from './segmentation-settings'

interface SegmentationFormProps {
  session: MediaSubtitleSession
  onClose(): void
}

/** Chooses the model that cuts the cues anew, and the maximum length of a line. */
export const SegmentationForm = observer(({ session, onClose }: SegmentationFormProps) => {
  const t = useText()
  const { mediaSubtitleStore, settingStore } = useStores()
  const settings = readSegmentationSettings(settingStore)
  // Mantine's number input reports a string while the field is empty or holds an unfinished
  // number, so both types are kept until the start.
  const [maxChars, setMaxChars] = useState<string | number>(settings.maxCharsPerLine)
  const maxCharsId = useId()
  const originals = useOriginalLists(session)
  const services = { host, mediaSubtitleStore }

  const start = () => {
    const typed = Number.parseInt(String(maxChars), 10)
    // An empty field gives NaN and '0' gives 0, and both fall back to the remembered length. A
    // negative number becomes 1, and 12.7 was already cut to 12 by the parsing.
    const maxCharsPerLine = typed ? Math.max(1, typed) : settings.maxCharsPerLine
    rememberSegmentationSettings(settingStore, { maxCharsPerLine })
    onClose()
    // The typed length is passed explicitly, because the settings object was read during the
    // render, before the new length was remembered.
    void segmentCues(services, session, { ...settings, maxCharsPerLine })
  }
  const reset = () => {
    onClose()
    // The button is disabled without originals; the condition also narrows the type for the call.
    if (originals) void resetCues(services, session, originals)
  }
  return (
    <form
      className={css.form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        start()
      }}
    >
      <div className={css.line}>
        <span>{t('sivu1071', 'AI 服务')}</span>
        <ServiceSelector
          requireAgentSupport
          isWithinPanel
          selectedServiceId={settings.serviceId}
          selectedModelId={settings.modelId}
          onSelect={(serviceId, modelId) =>
            rememberSegmentationSettings(settingStore, { serviceId, modelId })
          }
        />
      </div>
      <div className={css.line}>
        <label htmlFor={maxCharsId}>{t('sivu2123', '单行最大字数')}</label>
        <NumberInput id={maxCharsId} className={css.number} min={1} value={maxChars} onChange={setMaxChars} />
      </div>
      <footer className={css.actions}>
        <Button disabled={!originals} onClick={reset}>
          {t('sivu610', '重置')}
        </Button>
        <Button type="submit" variant="filled">
          {t('sivu2125', '开始处理')}
        </Button>
      </footer>
    </form>
  )
})

/**
 * Gives undefined while the parts are being read, when there are none and when the first read
 * fails. In each case the reset button is disabled.
 */
function useOriginalLists({ file }: MediaSubtitleSession): MediaLists | undefined {
  const [originals, setOriginals] = useState<MediaLists>()
  useEffect(() => {
    // The failure handler is the second argument of then, so a failed read is logged and doesn't
    // become an unhandled rejection. The form stays usable for a new run.
    readOriginalLists(host, file).then(setOriginals, (error) =>
      console.warn('The original subtitles could not be read:', error),
    )
  }, [file])
  return originals
}
