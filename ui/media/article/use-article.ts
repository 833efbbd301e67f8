import { useStores } from '../../common/inject'
import type { MediaSubtitleSession } from '../session/media-subtitle-session'
import { Article } from './article'

const articles = new WeakMap<MediaSubtitleSession, Article>()

/** Returns the article of a recording: one object for all screens, as long as the session lives. */
export function useArticle(session: MediaSubtitleSession): Article {
  const stores = useStores()
  const article = articles.get(session) ?? new Article(session, stores)
  articles.set(session, article)
  return article
}
