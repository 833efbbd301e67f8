// Texts about skills for the skill page, and the search among them.

import { cutText } from '../../../base/cut-text'
import type { AgentSkill } from '../../../bridge/skills'
import { compareNames } from '../../common/name-order'
import type { LookUp } from '../../common/texts'

const MIN_USE_SCENE_CHARS = 13
const MAX_USE_SCENE_CHARS = 180

export const sourceLabel = (source: AgentSkill['source'], t: LookUp) =>
  source === 'codex' ? t('sivu1161', 'Codex') : t('sivu1160', '用户目录')

/** Returns the skills that match the search, the user's own ones first. */
export function filterSkills(skills: AgentSkill[], search: string, t: LookUp): AgentSkill[] {
  const wanted = search.trim().toLowerCase()
  const rankOf = ({ source }: AgentSkill) => (source === 'user' ? 0 : 1)
  return skills
    .filter(({ name, description, source }) =>
      `${name} ${description} ${sourceLabel(source, t)}`.toLowerCase().includes(wanted),
    )
    .sort((a, b) => rankOf(a) - rankOf(b) || compareNames(a.name, b.name))
}

/** Returns the first line of prose in a skill's instructions, which usually says when to use the skill. */
export function extractSkillAnswer(markdown: string, fallback: string): string {
  const line = markdown
    .replace(/```.*?```/gs, ' ')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/!\[[^[\]]*\]\([^()]*\)/g, ' ')
    .replace(/\[([^[\]]+)\]\([^()]*\)/g, '$1')
    .split('\n')
    .map((line) => line.trim())
    .find((line) => !line.startsWith('#') && line.length >= MIN_USE_SCENE_CHARS)
  return cutText((line ?? fallback).replace(/^[-*+]\s+/, ''), MAX_USE_SCENE_CHARS)
}
