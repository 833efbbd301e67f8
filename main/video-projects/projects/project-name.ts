// Makes the names of new projects, which are also their folder names. They contain the time, so that each is unique.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { projectsRoot } from './project-folder'

/** The time in the last name. Two projects in the same millisecond would otherwise share a folder. */
let lastTime = 0

export function websiteProjectName(url: string): string {
  const host = URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') : ''
  return withTime(slug(host, /[^a-z0-9]+/gi) || 'website')
}

export const knowledgeProjectName = (question: string, fallback = 'knowledge'): string =>
  withTime(slug(question, /[^a-z0-9\u4e00-\u9fa5]+/gi).slice(0, 42) || fallback)

const slug = (text: string, separators: RegExp) =>
  text.replace(separators, '-').replace(/^-|-$/g, '').toLowerCase()

function withTime(name: string): string {
  lastTime = Math.max(Date.now(), lastTime + 1)
  const named = `${name}-${new Date(lastTime).toISOString().replace(/[:.]/g, '-')}`
  return existsSync(join(projectsRoot(), named)) ? withTime(name) : named
}
