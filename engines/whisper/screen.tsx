/*
 * Stacks the local Whisper models, the models of services and the table of engines, with a hint on
 * where recordings are sent.
 */
import { defineScreen, EngineTable, ServiceModelList } from '../common/screen'
import { WhisperModels } from './screen/whisper-models'

export default defineScreen(() => (
  <>
    <WhisperModels />
    <ServiceModelList hint={serviceHint} example="whisper-1" />
    <EngineTable />
  </>
))

const serviceHint = {
  en: 'With one of these, the recording is sent to the service.',
  zh: '选用这些模型时，录音会发送给相应的服务。',
  zh_tw: '選用這些模型時，錄音會傳送給對應的服務。',
  ja: 'これらのモデルを使うと、録音がそのサービスへ送信されます。',
}
