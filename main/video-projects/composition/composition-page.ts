// Builds the page from which the video is rendered: all scenes on top of each other, their sound, and one timeline.
import { sumBy } from 'es-toolkit'
import { type Storyboard, sceneStarts } from '../storyboard/storyboard'
import { firstText, truncateText, twoDigits } from '../text'
import { fontFaceRules } from './faces'
import fitTexts from './fit-texts.js?raw'
import { html, Markup } from './html'
import { pickSceneComponent } from './scene-component'
import { buildSceneSection } from './scene-section'
import base from './styles/base.css?raw'
import components from './styles/components.css?raw'
import roles from './styles/roles.css?raw'
import { type TemplateId, templateOf } from './templates'
import { buildAllSceneTimelines } from './timeline'
import { animationLibraryAddress, vendorAddress } from './vendor-files'

/**
 * Applies when neither the scenes nor the request give a duration above zero.
 */
const DEFAULT_DURATION_SECONDS = 45
const MAX_URL_CHARS = 160

export interface CompositionRequest {
  templateId: TemplateId
  /**
   * Appears in the footer of each scene, cut to `MAX_URL_CHARS`.
   */
  url: string
  /** Used only for a storyboard without scenes. */
  durationSeconds?: number
}

/**
 * The markup and the timeline are built separately and meet only through ids such as `scene-3` and
 * the class names inside a section. Both pick the component from the same template, index, count
 * and scene. If one of them picked differently, animations would target elements that the section
 * doesn't have.
 */
export function buildCompositionHtml(
  { templateId, url, durationSeconds }: CompositionRequest,
  storyboard: Storyboard,
): string {
  const template = templateOf(templateId)
  const { scenes, sourceTitle, sourceDescription } = storyboard
  const starts = sceneStarts(scenes)
  const sceneCount = scenes.length
  // `||` also passes over a sum of 0, which is what an empty storyboard gives. Scenes of 8, 8, 8,
  // 8 and 7 seconds give 39.
  const duration =
    sumBy(scenes, (scene) => scene.durationSeconds) || durationSeconds || DEFAULT_DURATION_SECONDS
  // Between rules of equal specificity the later one wins, so a template can override the base,
  // and the shared role and component styles can override the template.
  const styles = [fontFaceRules(templateId, vendorAddress), base, template.css, roles, components].join('\n')

  // The id counts on without end, but the class `scene-1` to `scene-5` repeats: the sixth scene
  // has the id `scene-6` and the class `scene-1`.
  const sections = scenes.map((scene, index) => {
    const component = pickSceneComponent(template, index, sceneCount, scene)
    const { layoutClass } = template
    const context = { component, layoutClass, index, sceneCount, sourceTitle, sourceDescription }
    return html`
      <section id="scene-${index + 1}" class="clip scene scene-${(index % 5) + 1} variant-${component.name}" data-start="${starts[index] ?? 0}" data-duration="${scene.durationSeconds}" data-track-index="${index + 1}">
        <div class="scene-topline"><span>${twoDigits(index + 1)}</span><strong>${firstText(scene.visual, 'Source-grounded scene')}</strong></div>
        ${buildSceneSection(scene, context)}
        <div class="scene-footer"><span>${truncateText(url, MAX_URL_CHARS)}</span><strong>${scene.durationSeconds}s</strong></div>
      </section>`
  })
  // Sounds use the tracks after those of the scenes. With five scenes, the third one's sound is on
  // track 5 + 2 + 1 = 8, whether or not the others have sound.
  const sounds = scenes.flatMap(({ audioPath, durationSeconds }, index) =>
    audioPath
      ? [
          html`
      <audio id="scene-${index + 1}-audio" data-start="${starts[index] ?? 0}" data-duration="${durationSeconds}" data-track-index="${sceneCount + index + 1}" src="${audioPath}" data-volume="1"></audio>`,
        ]
      : [],
  )

  // Styles and scripts go in as `Markup`, because browsers don't decode references such as `&gt;`
  // inside these elements. The timeline's statements hold selectors and template values, not the
  // storyboard's texts. The library must load before the last script, which uses `gsap`.
  return html`<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=1920, height=1080">
    <script src="${animationLibraryAddress}"></script>
    <title>Sivu Hyperframes Website Video</title>
    <style>
${new Markup(styles)}
    </style>
  </head>
  <body>
    <div id="root" class="template-${templateId}" data-composition-id="main" data-start="0" data-duration="${duration}" data-width="1920" data-height="1080">${sections}${sounds}
    </div>
    <script>
${new Markup(fitTexts)}
    window.__timelines = window.__timelines || {};
    const tl = gsap.timeline({ paused: true });
    ${new Markup(buildAllSceneTimelines(template, storyboard))}
    window.__timelines["main"] = tl;
    </script>
  </body>
</html>
`.text
}
