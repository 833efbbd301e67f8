import { useStores } from '../../common/inject'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { Article } from './article'

const articles = new WeakMap<MediaSubtitleSession, Article>()

/** The article of a recording, the same for all screens and as long as its session. */
export function useArticle(session: MediaSubtitleSession): Article {
  const stores = useStores()
  const article = articles.get(session) ?? new Article(session, stores)
  articles.set(session, article)
  return article
}
