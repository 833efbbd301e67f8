// Builds the markup of one scene.
import type { StoryboardScene } from '../storyboard/storyboard'
import { firstText, truncateText, twoDigits } from '../text'
import { html, type Markup } from './html'
import { sceneBulletPoints, sceneCopyLimits } from './scene-component'
import type { SceneComponent, SceneRole } from './templates'

/**
 * Both limits are for the cover's panel, whose source texts don't pass through `sceneCopyLimits`.
 */
const MAX_SOURCE_CHARS = 120
const MAX_CONTEXT_CHARS = 160

export interface SceneContext {
  component: SceneComponent
  layoutClass: string
  /** From 0. */
  index: number
  /**
   * The closing scene shows it as a two-digit number.
   */
  sceneCount: number
  sourceTitle: string
  sourceDescription: string
}

/**
 * What the role functions below receive. `title`, `text` and `kicker` are finished markup with
 * shortened, escaped texts, whereas `scene` still holds the full ones.
 */
interface SceneParts extends SceneContext {
  scene: StoryboardScene
  title: Markup
  text: Markup
  kicker: Markup
  /**
   * Plain text, since the quote puts it into a `blockquote` instead of the paragraph in `text`.
   * `html` escapes it there.
   */
  voiceover: string
  points: string[]
}

/**
 * The component's role selects the markup, while its name and role together decide how much text
 * is kept. The texts are shortened before they are escaped, so a cut can't split a reference such
 * as `&amp;`.
 */
export function buildSceneSection(scene: StoryboardScene, context: SceneContext): Markup {
  const { component, layoutClass, index } = context
  const { title, voiceover } = sceneCopyLimits(component, scene)
  const content = contents[component.role]({
    ...context,
    scene,
    title: html`<h2>${title}</h2>`,
    text: html`<p>${voiceover}</p>`,
    kicker: html`<div class="promo-kicker">${component.label}</div>`,
    voiceover,
    points: sceneBulletPoints(component, scene.detail),
  })
  // Media scenes at an even index are mirrored. Of the indexes 1 to 4, those at 2 and 4 get the
  // class if they are media scenes.
  const reverse = component.role === 'media' && index % 2 === 0 ? ' media-reverse' : ''
  return html`<div class="scene-main ${layoutClass} variant-${component.role}${reverse}">${content}</div>`
}

/**
 * The class names are also the targets of the animations in timeline.ts and the groups in
 * fit-texts.js, so a renamed class must change there too. A quote has neither a kicker nor a
 * paragraph, which is why its animation differs from the others.
 */
const contents: Record<SceneRole, (parts: SceneParts) => Markup> = {
  cover: ({ kicker, title, text, index, points, scene, sourceTitle, sourceDescription }) => html`
    <div class="scene-copy">${kicker}${title}${text}</div>
    <div class="cover-panel">
      <div class="cover-mark">${twoDigits(index + 1)}</div>
      ${panelItem('Source', truncateText(firstText(sourceTitle, 'Source'), MAX_SOURCE_CHARS))}
      ${panelItem('Context', truncateText(firstText(sourceDescription, scene.visual, 'Source-grounded brief'), MAX_CONTEXT_CHARS))}
      ${points.slice(0, 2).map((point) => panelItem('Note', point))}
    </div>`,

  media: ({ kicker, title, text, points, scene }) => html`
    <div class="media-frame ${scene.imagePath ? 'has-image' : 'no-image'}">${sceneVisualHtml(scene, points)}</div>
    <div class="scene-copy">
      ${kicker}${title}${text}
      <div class="detail-list">${points.map((point) => html`<span>${point}</span>`)}</div>
    </div>`,

  evidence: ({ kicker, title, text, points }) => html`
    <div class="scene-copy">${kicker}${title}${text}</div>
    <div class="evidence-grid">
      <div class="tree-spine-line"></div>
      ${points.map((point, at) => html`<div class="evidence-card"><b>${twoDigits(at + 1)}</b><span>${point}</span></div>`)}
    </div>`,

  quote: ({ title, voiceover, points }) => html`
    <div class="quote-mark">“</div>
    <blockquote>${voiceover}</blockquote>
    <div class="quote-source">${points.map((point) => html`<span>${point}</span>`)}</div>
    <div class="scene-copy">${title}</div>`,

  closing: ({ kicker, title, text, points, sceneCount }) => html`
    <div class="closing-ring">${twoDigits(sceneCount)}</div>
    <div class="scene-copy">${kicker}${title}${text}</div>
    <div class="closing-pills">
      ${[...points, 'Built from source'].map((point) => html`<span class="closing-pill">${point}</span>`)}
    </div>`,
}

const panelItem = (label: string, text: string): Markup =>
  html`<div class="cover-panel-item"><b>${label}</b><span>${text}</span></div>`

/**
 * Only the media role calls this, so a picture isn't drawn in a scene whose component has another
 * role.
 */
function sceneVisualHtml({ imagePath, imageSource, visual, title, stat }: StoryboardScene, points: string[]) {
  // An empty path counts as no picture, as it does for the class of the frame and in
  // `pickSceneComponent`.
  if (imagePath) {
    return html`<div class="scene-visual"><img src="${imagePath}" alt=""><span>${imageSource ?? 'image'}</span></div>`
  }
  // These texts aren't shortened here. The class `visual-placeholder` makes them a group that
  // fit-texts.js shrinks together.
  return html`<div class="scene-visual visual-placeholder">
    <strong>${firstText(visual, title, 'Visual cue')}</strong>
    <span>${firstText(stat, points[0], 'Source grounded')}</span>
  </div>`
}
