// Chooses the component that draws a scene, and shortens the scene's texts for it.

import type { StoryboardScene } from '../storyboard/storyboard'
import { truncateText } from '../text'
import type { SceneComponent, SceneRole, Template } from './templates'

const SOURCE_WORDS = /quote|source|citation|evidence|proof/i

export function pickSceneComponent(
  { components }: Template,
  index: number,
  sceneCount: number,
  { id, title, visual, imagePath }: StoryboardScene,
): SceneComponent {
  const [first, second, third, fourth, last] = components
  if (index === 0) return first
  if (index === sceneCount - 1) return last
  if (SOURCE_WORDS.test(`${id} ${title} ${visual}`)) return fourth
  if (imagePath) return second
  return [fourth, second, third][index % 3] ?? fourth
}

const isGeneric = ({ name, role }: SceneComponent) => name === role

/** Returns true for components that show only a few large words. */
const isCompact = ({ name }: SceneComponent) => /kinetic|swiss|zentrice|play|graph/.test(name)

const MAX_LINES: Record<SceneRole, number> = { cover: 4, media: 4, evidence: 4, quote: 3, closing: 3 }

/** The text of a scene without details. */
const NO_DETAILS = ['Source point']

/** Returns the scene's detail lines, limited to the number and length that fit into the component. */
export function sceneBulletPoints(component: SceneComponent, detail: string): string[] {
  const lines = detail
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const isSmall = isGeneric(component) && ['quote', 'closing'].includes(component.role)
  const maxChars = isSmall || /kinetic|swiss|zentrice|play/.test(component.name) ? 58 : 72
  return (lines.length ? lines : NO_DETAILS)
    .slice(0, isSmall ? 2 : MAX_LINES[component.role])
    .map((line) => truncateText(line, maxChars))
}

/** In characters: for compact components, and for the others. */
const COPY_LIMITS: Record<SceneRole, { title: [number, number]; voiceover: [number, number] }> = {
  cover: { title: [48, 64], voiceover: [120, 160] },
  closing: { title: [48, 64], voiceover: [120, 160] },
  quote: { title: [44, 58], voiceover: [120, 150] },
  media: { title: [44, 58], voiceover: [112, 150] },
  evidence: { title: [44, 58], voiceover: [112, 150] },
}

export function sceneCopyLimits(component: SceneComponent, scene: StoryboardScene) {
  const column = isCompact(component) ? 0 : 1
  const { title, voiceover } = COPY_LIMITS[component.role]
  return {
    title: truncateText(scene.title, title[column]),
    voiceover: truncateText(scene.voiceover, voiceover[column]),
  }
}
