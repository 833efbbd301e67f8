// The ten designs of a video. Each draws its scenes with five components.
import blank from './styles/blank.css?raw'
import decisionTree from './styles/decision-tree.css?raw'
import kineticType from './styles/kinetic-type.css?raw'
import nytGraph from './styles/nyt-graph.css?raw'
import playMode from './styles/play-mode.css?raw'
import productPromo from './styles/product-promo.css?raw'
import swissGrid from './styles/swiss-grid.css?raw'
import warmGrain from './styles/warm-grain.css?raw'
import zentrice from './styles/zentrice.css?raw'

/**
 * Decides a scene's markup, its text limits and the order of its animations. Each of these is a
 * `Record` over the roles, so a new role doesn't compile until all of them have an entry for it.
 */
export type SceneRole = 'cover' | 'media' | 'evidence' | 'quote' | 'closing'

/**
 * Names the entries of `detailAnimations` in timeline.ts, which must cover all of them.
 */
export type DetailAnimation =
  'cascade' | 'scalePop' | 'slideGrid' | 'typeStep' | 'branchGrow' | 'chartRise' | 'posterSnap' | 'softReveal'

/**
 * One way to draw a scene. Components with the same role share their markup and differ in style,
 * label and text limits.
 */
export interface SceneComponent {
  /**
   * More than a label: it becomes the class `variant-…` of the section, and scene-component.ts
   * searches it for words such as `kinetic` or `play` to choose shorter limits. A name equal to
   * the role marks a generic component, which shows two points instead of three as a quote or
   * closing. Renaming a component can therefore change how much text it shows.
   */
  name: string
  /**
   * Need not be unique within a template, nor follow from the place: `swissPoster` is a cover in
   * fourth place.
   */
  role: SceneRole
  /** Shown above the scene's title. */
  label: string
}

/** The animation with which a scene's title enters. `x` and `y` are its distance from the final place. */
export interface TitleMotion {
  /**
   * In pixels. A negative value starts left of the final place, so -120 moves the title in from
   * the left.
   */
  x: number
  /**
   * In pixels. A positive value starts below the final place.
   */
  y: number
  /**
   * Above 1 the title shrinks into place, below 1 it grows. Without a value, nothing about scale
   * is written to the page.
   */
  scale?: number
  /**
   * In degrees. A negative value starts tilted counterclockwise.
   */
  rotation?: number
  /**
   * In seconds.
   */
  duration: number
  /**
   * The name of a GSAP ease. `steps(6)` moves in six jumps instead of smoothly.
   */
  ease: string
}

/**
 * A tuple rather than an array, so that `pickSceneComponent` can take out all five without
 * checking for missing ones. The order counts: the fourth is also the one for scenes whose words
 * point to a source.
 */
type FiveComponents = [SceneComponent, SceneComponent, SceneComponent, SceneComponent, SceneComponent]

export interface Template {
  /**
   * Set on the element around the scene's content, where the styles can arrange its parts.
   */
  layoutClass: string
  /**
   * Applies to the titles of all roles but the quote, whose title has a fixed entrance.
   */
  motion: TitleMotion
  /**
   * Moves the points of a scene, whichever elements its role shows them in.
   */
  detailAnimation: DetailAnimation
  /** For the first scene, three in the middle, and the last. */
  components: FiveComponents
  /**
   * Added after the base styles. It may be empty, and the page then has only the shared styles.
   */
  css: string
}

const component = (name: string, role: SceneRole, label: string): SceneComponent => ({ name, role, label })

/**
 * Stands outside the list because `blank` copies it and replaces only the styles, so a change here
 * reaches both templates. Its names equal their roles, which makes all five components generic.
 */
const sivuWebsite: Template = {
  layoutClass: 'sivu-layout',
  motion: { x: 0, y: 46, duration: 0.52, ease: 'power3.out' },
  detailAnimation: 'cascade',
  components: [
    component('cover', 'cover', 'Sivu brief'),
    component('media', 'media', 'Sivu brief'),
    component('evidence', 'evidence', 'Sivu brief'),
    component('quote', 'quote', 'Sivu brief'),
    component('closing', 'closing', 'Sivu brief'),
  ],
  css: '',
}

/** The templates, in the order of the selection. */
const templates = {
  'sivu-website': sivuWebsite,
  blank: { ...sivuWebsite, css: blank },
  'warm-grain': {
    layoutClass: 'editorial-layout',
    motion: { x: 0, y: 36, duration: 0.62, ease: 'power2.out' },
    detailAnimation: 'softReveal',
    components: [
      component('warmFolio', 'cover', 'Folio'),
      component('warmEssay', 'media', 'Essay'),
      component('warmNotes', 'evidence', 'Notes'),
      component('warmPullquote', 'quote', 'Pull quote'),
      component('warmColophon', 'closing', 'Colophon'),
    ],
    css: warmGrain,
  },
  'play-mode': {
    layoutClass: 'play-layout',
    motion: { x: 26, y: 18, duration: 0.3, ease: 'steps(6)' },
    detailAnimation: 'typeStep',
    components: [
      component('playBoot', 'cover', 'BOOT'),
      component('playLevel', 'media', 'LEVEL'),
      component('playHud', 'evidence', 'HUD'),
      component('playLog', 'quote', 'LOG'),
      component('playComplete', 'closing', 'COMPLETE'),
    ],
    css: playMode,
  },
  'swiss-grid': {
    layoutClass: 'swiss-layout',
    motion: { x: -120, y: 28, duration: 0.46, ease: 'power3.out' },
    detailAnimation: 'slideGrid',
    components: [
      component('swissIndex', 'cover', 'Index'),
      component('swissModule', 'media', 'Module'),
      component('swissGrid', 'evidence', 'Grid read'),
      component('swissPoster', 'cover', 'Poster note'),
      component('swissClose', 'closing', 'System close'),
    ],
    css: swissGrid,
  },
  'kinetic-type': {
    layoutClass: 'kinetic-layout',
    motion: { x: 0, y: 52, scale: 1.18, rotation: -2, duration: 0.38, ease: 'power4.out' },
    detailAnimation: 'typeStep',
    components: [
      component('kineticBlast', 'cover', 'Impact'),
      component('kineticStack', 'evidence', 'Stack'),
      component('kineticTicker', 'evidence', 'Ticker'),
      component('kineticQuote', 'quote', 'Hit line'),
      component('kineticFinal', 'closing', 'Final lockup'),
    ],
    css: kineticType,
  },
  'decision-tree': {
    layoutClass: 'tree-layout',
    motion: { x: 0, y: 34, duration: 0.44, ease: 'back.out(1.35)' },
    detailAnimation: 'branchGrow',
    components: [
      component('treeQuestion', 'cover', 'Question'),
      component('treeBranch', 'evidence', 'Branch'),
      component('treeCompare', 'evidence', 'Compare'),
      component('treeSource', 'quote', 'Source branch'),
      component('treeDecision', 'closing', 'Decision'),
    ],
    css: decisionTree,
  },
  'product-promo': {
    layoutClass: 'promo-layout',
    motion: { x: 0, y: 58, scale: 0.96, duration: 0.52, ease: 'power3.out' },
    detailAnimation: 'scalePop',
    components: [
      component('productHero', 'cover', 'Launch story'),
      component('productShowcase', 'media', 'Product view'),
      component('productBenefits', 'evidence', 'Benefit stack'),
      component('productProof', 'quote', 'Proof point'),
      component('productCta', 'closing', 'Next step'),
    ],
    css: productPromo,
  },
  'nyt-graph': {
    layoutClass: 'graph-layout',
    motion: { x: 0, y: 24, duration: 0.5, ease: 'power2.out' },
    detailAnimation: 'chartRise',
    components: [
      component('graphHeadline', 'cover', 'Lead'),
      component('graphChart', 'evidence', 'Chart read'),
      component('graphAnnotations', 'evidence', 'Annotations'),
      component('graphSource', 'quote', 'Source note'),
      component('graphClose', 'closing', 'Conclusion'),
    ],
    css: nytGraph,
  },
  zentrice: {
    layoutClass: 'zentrice-layout',
    motion: { x: 92, y: 0, duration: 0.44, ease: 'power3.out' },
    detailAnimation: 'posterSnap',
    components: [
      component('zentricePoster', 'cover', 'Poster'),
      component('zentriceRail', 'media', 'Rail'),
      component('zentriceCatalog', 'evidence', 'Catalog'),
      component('zentriceStatement', 'quote', 'Statement'),
      component('zentriceClose', 'closing', 'Close'),
    ],
    css: zentrice,
  },
} satisfies Record<string, Template>

/**
 * `satisfies` checks the list without widening its type, so this is a union of the ten ids and not
 * just `string`.
 */
export type TemplateId = keyof typeof templates

/**
 * Keeps the order in which the templates are written above. `Object.keys` returns plain strings,
 * hence the cast.
 */
export const supportedTemplateIds = Object.keys(templates) as TemplateId[]

/** Returns Sivu's own template for an unknown id. */
export const normalizeHyperframesTemplateId = (id = ''): TemplateId =>
  supportedTemplateIds.find((supported) => supported === id.trim()) ?? 'sivu-website'

/**
 * Has no fallback, so a string from outside must first go through
 * `normalizeHyperframesTemplateId`.
 */
export const templateOf = (id: TemplateId): Template => templates[id]
