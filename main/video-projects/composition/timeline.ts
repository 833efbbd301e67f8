// Builds the animations of a video, as statements for the page's timeline.
import { type Storyboard, sceneStarts } from '../storyboard/storyboard'
import { pickSceneComponent } from './scene-component'
import type { DetailAnimation, SceneRole, Template, TitleMotion } from './templates'

/**
 * Numbers and strings only, as both can be written into the script with `JSON.stringify`.
 */
type Values = Record<string, number | string>

/** The targets change from these values to their normal ones. `at` is in seconds from the scene's start. */
interface Entrance {
  /**
   * Selectors within a scene. The scene's id is added when the statement is written.
   */
  targets: string[]
  /**
   * Also carries the settings of the tween, such as `duration`, `ease` and `stagger`.
   */
  from: Values
  at: number
}

/**
 * Lets the targets fade in unless `from` sets another opacity.
 */
const enter = (targets: string | string[], from: Values, at: number): Entrance => ({
  targets: [targets].flat(),
  from: { opacity: 0, ...from },
  at,
})

const [panelItems, details, cards, sources, pills] = [
  '.cover-panel-item',
  '.detail-list span',
  '.evidence-card',
  '.quote-source span',
  '.closing-pill',
] as const
/**
 * Each role's markup has just one of these kinds, so one list serves all roles and the other
 * selectors match nothing. The stagger therefore counts only the scene's own items: with
 * `cascade`, three cards start at 0.38, 0.46 and 0.54.
 */
const items = [panelItems, details, cards, sources, pills]

/**
 * Two of them need more than one entrance: `branchGrow` first draws the line that only evidence
 * scenes have, and `chartRise` lets cards grow from their lower edge while other items just move
 * up.
 */
const detailAnimations: Record<DetailAnimation, Entrance[]> = {
  cascade: [enter(items, { y: 28, stagger: 0.08, duration: 0.34, ease: 'power2.out' }, 0.38)],
  scalePop: [
    enter(items, { scale: 0.82, y: 24, stagger: 0.07, duration: 0.34, ease: 'back.out(1.5)' }, 0.38),
  ],
  slideGrid: [enter(items, { x: -56, stagger: 0.05, duration: 0.3, ease: 'power3.out' }, 0.36)],
  typeStep: [enter(items, { x: 34, stagger: 0.08, duration: 0.22, ease: 'steps(5)' }, 0.36)],
  branchGrow: [
    enter('.tree-spine-line', { scaleY: 0.2, duration: 0.42, transformOrigin: 'top' }, 0.3),
    enter(items, { scale: 0.88, x: 34, stagger: 0.11, duration: 0.34, ease: 'back.out(1.35)' }, 0.36),
  ],
  chartRise: [
    enter(
      cards,
      { scaleY: 0.18, transformOrigin: 'bottom', stagger: 0.08, duration: 0.46, ease: 'power3.out' },
      0.34,
    ),
    enter([sources, pills, panelItems, details], { y: 24, stagger: 0.06, duration: 0.28 }, 0.42),
  ],
  posterSnap: [enter(items, { x: -70, stagger: 0.04, duration: 0.24, ease: 'power4.out' }, 0.34)],
  softReveal: [enter(items, { y: 20, stagger: 0.12, duration: 0.46, ease: 'sine.out' }, 0.42)],
}

/**
 * The times are fixed per entrance, so the order within a list doesn't delay anything. Entrances
 * overlap on purpose of their times: a cover's title starts at 0.16 and its paragraph at 0.32.
 */
const roleAnimations: Record<SceneRole, (title: Values, details: Entrance[]) => Entrance[]> = {
  cover: (title, details) => [
    enter('.scene-topline span', { x: -70, duration: 0.28 }, 0.06),
    enter('.cover-mark', { scale: 0.72, rotation: -6, duration: 0.42, ease: 'back.out(1.6)' }, 0.1),
    enter('h2', title, 0.16),
    enter('p', { y: 30, duration: 0.36 }, 0.32),
    ...details,
  ],
  // The picture is written without `enter`, as it already fades in with its frame. Its zoom takes
  // 0.72 seconds and so goes on after the frame has settled at 0.6.
  media: (title, details) => [
    enter('.media-frame', { scale: 0.92, y: 42, duration: 0.52, ease: 'power3.out' }, 0.08),
    { targets: ['.scene-visual img'], from: { scale: 1.08, duration: 0.72, ease: 'power2.out' }, at: 0.08 },
    enter('h2', title, 0.2),
    enter('p', { y: 26, duration: 0.34 }, 0.34),
    ...details,
  ],
  evidence: (title, details) => [
    enter('h2', title, 0.1),
    enter('p', { y: 24, duration: 0.34 }, 0.24),
    ...details,
  ],
  // The spoken text leads and the title follows at 0.44, so the template's title motion isn't
  // used.
  quote: (_title, details) => [
    enter('.quote-mark', { scale: 1.35, duration: 0.36, ease: 'power2.out' }, 0.08),
    enter('blockquote', { y: 34, duration: 0.48, ease: 'power3.out' }, 0.18),
    ...details,
    enter('h2', { y: 26, duration: 0.32 }, 0.44),
  ],
  closing: (title, details) => [
    enter('.closing-ring', { scale: 0.64, duration: 0.46, ease: 'back.out(1.6)' }, 0.08),
    enter('h2', title, 0.16),
    enter('p', { y: 28, duration: 0.38 }, 0.32),
    ...details,
  ],
}

/**
 * Must number the scenes as the page does, because `#scene-1` here has to find the section with
 * that id.
 */
export function buildAllSceneTimelines(template: Template, { scenes }: Storyboard): string {
  // The same function gives the sections their `data-start`, which keeps the animations in step
  // with them.
  const starts = sceneStarts(scenes)
  return scenes
    .map((scene, index) => {
      const { role } = pickSceneComponent(template, index, scenes.length, scene)
      return buildSceneTimeline(template, role, `#scene-${index + 1}`, starts[index] ?? 0)
    })
    .join('\n    ')
}

/**
 * Combines the role's fixed entrances with the template's title motion and detail animation.
 */
export const buildSceneTimeline = (
  { motion, detailAnimation }: Template,
  role: SceneRole,
  scene: string,
  startSecond: number,
): string =>
  roleAnimations[role](titleValues(motion), detailAnimations[detailAnimation])
    .map((entrance) => buildStatement(entrance, scene, startSecond))
    .join(' ')

/** The keys have the order in which they are written to the page. */
const titleValues = ({ x, y, scale, rotation, duration, ease }: TitleMotion): Values => ({
  x,
  y,
  ...(scale !== undefined && { scale }),
  ...(rotation !== undefined && { rotation }),
  duration,
  ease,
})

function buildStatement({ targets, from, at }: Entrance, scene: string, startSecond: number): string {
  // Each target needs the scene's id of its own. In `#scene-1 h2, p` the second part would match
  // the paragraphs of all scenes.
  const selector = targets.map((target) => `${scene} ${target}`).join(', ')
  const values = Object.entries(from).map(([name, value]) => `${name}: ${JSON.stringify(value)}`)
  const position = Math.round((startSecond + at) * 100) / 100 // 1 + 0.36 is not quite 1.36.
  // The position is a plain number, which GSAP takes as seconds from the start of the whole
  // timeline, so no statement depends on the one before it.
  return `tl.from("${selector}", { ${values.join(', ')} }, ${position});`
}
