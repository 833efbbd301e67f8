import { Copy, Languages } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { host } from '../../common/host'
import { useText } from '../../common/texts'
import { IconButton, toast } from '../../kit'
import { confirmTranslatingAgain, PanelButton, TranslatePanel } from '../../translation'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { CancelTranslation } from '../translating/cancel-translation'
import { useArticle } from './use-article'

export const ArticleTools = observer(({ session }: { session: MediaSubtitleSession }) => {
  const t = useText()
  const article = useArticle(session)
  const { file, job } = session
  const copy = () =>
    host.copyToClipboard(article.shownText).then(
      () => toast.success(t('sivu3', '复制成功'), t('sivu1322', '已复制当前字幕内容')),
      () => toast.error(t('sivu84', '复制失败')),
    )
  return (
    <>
      {job?.kind === 'articleTranslation' ? (
        <CancelTranslation job={job} />
      ) : (
        <PanelButton
          withLabel
          label={t('sivu321', '翻译')}
          icon={Languages}
          disabled={!session.isEditable || !article.text}
        >
          {(close) => (
            <TranslatePanel
              from="subtitles"
              curFile={file}
              translateContents={session.articleTranslates}
              translateParams={{ translateId: article.view.translateId, viewMode: article.view.mode }}
              startTranslate={async (params) => {
                const isTranslated = session.articleTranslates.has(params.translateId)
                if (isTranslated && !(await confirmTranslatingAgain())) return
                close()
                article.translateArticleText(params)
              }}
              switchView={(mode, { translateId }) => article.show({ mode, translateId })}
              deleteTranslateContents={({ translateId }) => {
                close()
                article.delete(translateId).catch((error) => toast.error(error))
              }}
            />
          )}
        </PanelButton>
      )}
      <IconButton label={t('sivu20', '复制')} disabled={!article.shownText} onClick={copy}>
        <Copy size={16} />
      </IconButton>
    </>
  )
})
