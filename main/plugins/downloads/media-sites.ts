// Recognises media sites, and cleans their addresses for the downloader plugin.
import { escapeRegExp } from 'es-toolkit'
import { CodedError } from '../../../base/errors/coded-error'
import { appLogger } from '../../host'

/**
 * The message for a value that is empty or no string at all. A blank string gets another one in
 * `requireUrl`.
 */
export const INVALID_URL = 'Invalid URL: URL must be a non-empty string'

const site = (label: string, value: string, ...domains: string[]) => ({
  label,
  value,
  rules: domains.map((domain) => new RegExp(`(https?://)?(www\\.)?${escapeRegExp(domain)}/`, 'i')),
})

/** The first entry that matches wins. */
export const mediaSiteRules = {
  YouTube: site('YouTube', 'YouTube', 'youtube.com', 'youtu.be'),
  Bilibili: site('视频网站', 'Bilibili', 'bilibili.com'),
  Xiaoyuzhou: site('播客网站', 'Xiaoyuzhou', 'xiaoyuzhoufm.com'),
  ApplePodcast: site('Apple Podcast', 'Apple Podcast', 'podcasts.apple.com'),
  GooglePodcast: site('Google Podcast', 'Google Podcast', 'podcasts.google.com'),
  Twitter: site('Twitter', 'Twitter', 'twitter.com', 'x.com'),
  Douyin: site('Tiktok', 'Douyin', 'douyin.com'),
  Tiktok: site('Tiktok', 'Tiktok', 'tiktok.com'),
  Ted: site('TED', 'Ted', 'ted.com'),
  Coursera: site('Coursera', 'Coursera', 'coursera.org'),
  Vimeo: site('Vimeo', 'Vimeo', 'vimeo.com'),
  Facebook: site('Facebook', 'Facebook', 'facebook.com'),
  Instagram: site('Instagram', 'Instagram', 'instagram.com'),
  Dailymotion: site('Dailymotion', 'Dailymotion', 'dailymotion.com'),
  SoundCloud: site('SoundCloud', 'SoundCloud', 'soundcloud.com'),
  LinkedIn: site('LinkedIn', 'LinkedIn', 'linkedin.com'),
  Reddit: site('Reddit', 'Reddit', 'reddit.com'),
  Twitch: site('Twitch', 'Twitch', 'twitch.tv'),
  Pinterest: site('Pinterest', 'Pinterest', 'pinterest.com'),
  Tumblr: site('Tumblr', 'Tumblr', 'tumblr.com'),
  Xiaohongshu: site('Video', 'Xiaohongshu', 'xiaohongshu.com'),
  Baidu: site('视频网站', 'Baidu', 'baidu.com'),
  Sohu: site('视频网站', 'Sohu', 'tv.sohu.com'),
  AcFun: site('AcFun', 'AcFun', 'acfun.cn'),
  Niconico: site('Niconico', 'Niconico', 'nicovideo.jp'),
  VK: site('VK', 'VK', 'vk.com'),
  MGTV: site('Video', 'MGTV', 'mgtv.com'),
}

/**
 * Derived from the table, so a new entry there extends this type as well.
 */
export type MediaSite = keyof typeof mediaSiteRules

/** Outside this module, only tests call it. */
export function detectMediaSite(url: string): MediaSite | 'Other' {
  // String keys such as these keep the order of the table, which decides between several matches.
  const keys = Object.keys(mediaSiteRules) as MediaSite[]
  return keys.find((key) => mediaSiteRules[key].rules.some((rule) => rule.test(url))) ?? 'Other'
}

/**
 * Adds a missing scheme and removes parameters that don't identify the video. The addresses of playlists keep theirs.
 */
export function cleanDownloadUrl(url: string): string {
  const trimmed = requireUrl(url, 'cleanDownloadUrl')
  // The scheme has to be there before the address is reduced, because `URL` can't parse
  // `youtube.com/watch?v=abc` without one.
  const cleaned = reduceForSite(/^https?:\/\//i.test(trimmed) ? trimmed : `http://${trimmed}`)
  appLogger.info(`[dl] clean url: ${url} -> ${cleaned}`)
  return cleaned
}

export function extractYoutubeVideoIdFromUrl(url: string): string {
  const trimmed = requireUrl(url, 'extractYoutubeVideoIdFromUrl')
  if (url.includes('list=')) return url
  if (!URL.canParse(trimmed)) {
    appLogger.error('[dl] Failed to parse YouTube URL:', url)
    return url
  }
  const videoId = new URL(trimmed).searchParams.get('v')
  // `searchParams` returns the decoded value, so it is encoded again. Otherwise an `&` inside it
  // would begin another parameter.
  return videoId ? `https://www.youtube.com/watch?v=${encodeURIComponent(videoId)}` : url
}

/**
 * Accepts blank strings too; `requireUrl` checks for those separately.
 */
export const isUrlText = (url: unknown): url is string => typeof url === 'string' && url !== ''

function reduceForSite(url: string): string {
  switch (detectMediaSite(url)) {
    case 'YouTube':
      return extractYoutubeVideoIdFromUrl(url)
    case 'Bilibili':
      if (url.includes('list=') || url.includes('p=')) return url
      // The match ends before the next slash, so `/video/BV1/?from=a` is cut to `/video/BV1`. A
      // page outside `/video/` doesn't match and stays whole.
      return /(https?:\/\/)?(www\.)?bilibili\.com\/video\/[^/]*/i.exec(url)?.[0] ?? url
    default:
      return url
  }
}

/**
 * Returns the trimmed address, or logs the reason under the caller's name and throws. It takes
 * `unknown` because the declared types aren't enforced at run time.
 */
function requireUrl(url: unknown, caller: string): string {
  if (isUrlText(url) && url.trim()) return url.trim()
  const message = isUrlText(url) ? 'Invalid URL: URL cannot be empty' : INVALID_URL
  appLogger.error(`[dl] ${caller}:`, message)
  throw new CodedError('addressInvalid', {}, { message })
}
