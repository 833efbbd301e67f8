/*
 * Shows the list of service models with a field for a voice, whose value the engine prefers to the
 * chosen voice.
 */
import { defineScreen, ServiceModelList } from '../common/screen'

export default defineScreen(() => <ServiceModelList hint={hint} example="tts-1" hasVoice />)

/**
 * Says when to leave the voice empty, because a value there overrides the user's choice for that
 * model.
 */
const hint = {
  en: 'The engine is your service: Sivu sends the text to its /audio/speech, under that service’s terms and prices. Enter a voice only if the server has names of its own; it then replaces the chosen one.',
  zh: '语音由你的服务生成：Sivu 会把文本发送到它的 /audio/speech 接口，条款和费用以该服务为准。仅当服务器使用自己的声音名称时才需要填写声音，它会取代所选的声音。',
  zh_tw:
    '語音由你的服務產生：Sivu 會把文字傳送到它的 /audio/speech 介面，條款和費用以該服務為準。只有伺服器使用自己的聲音名稱時才需要填寫聲音，它會取代所選的聲音。',
  ja: '音声はお使いのサービスが生成します。Sivu はテキストをその /audio/speech に送信し、規約と料金はそのサービスに従います。音声名は、サーバーが独自の名前を使う場合にだけ入力してください。選択中の音声の代わりに使われます。',
}
