// Builds the reader's context menus as plain models, which `page/` draws. Listeners of the window's event "customEvent"
// can add groups.

import { annotationTypes, isTextMarkup } from '../../../base/pdf/annotation-kinds'
import {
  type AnnotationRecord,
  type AnnotationType,
  hasPaths,
  type RectsPosition,
} from '../../../base/pdf/types'
import {
  ANNOTATION_COLORS,
  type ColorPair,
  EXTRA_INK_AND_TEXT_COLORS,
  INK_ANNOTATION_WIDTH_STEPS,
  TEXT_ANNOTATION_FONT_SIZE_STEPS,
} from '../constants'
import { readerKinds, textMarkups, textMarkupTypes } from '../reader-kinds'
import type { Reader } from './reader'
import type { ContextMenuItem, ContextMenuModel } from './reader-state'
import type { AnnotationMenuParams, ViewMenuParams } from './view'

/** Items whose condition does not hold are `false` or undefined. */
type Groups = (ContextMenuItem | false | undefined)[][]

interface Point {
  x: number
  y: number
}

/**
 * The states are read once, when the menu is built, so a model that is kept open does not follow
 * later zooming. Without `onOcr` in the options the first group is empty, and createItemGroup
 * drops it.
 */
export function createViewContextMenu(reader: Reader, params: ViewMenuParams): ContextMenuModel {
  const { state } = reader
  const stats = state.primaryViewStats
  return createMenu('createViewContextMenu', reader, params, [
    [
      reader.options.onOcr && {
        label: 'sivu861',
        disabled: state.readOnly,
        persistent: true,
        onCommand: () => reader.ocr(params),
      },
    ],
    [
      {
        label: 'sivu768',
        disabled: !stats.canZoomIn,
        persistent: true,
        onCommand: () => reader.view.zoomIn(),
      },
      {
        label: 'sivu767',
        disabled: !stats.canZoomOut,
        persistent: true,
        onCommand: () => reader.view.zoomOut(),
      },
      { label: 'sivu865', checked: stats.zoomAutoEnabled, onCommand: () => reader.zoomAuto() },
      { label: 'sivu866', checked: stats.zoomPageWidthEnabled, onCommand: () => reader.view.zoomPageWidth() },
      {
        label: 'sivu867',
        checked: stats.zoomPageHeightEnabled,
        onCommand: () => reader.view.zoomPageHeight(),
      },
    ],
    [
      {
        label: 'sivu868',
        disabled: !stats.canNavigateToNextPage,
        persistent: true,
        onCommand: () => reader.view.navigateToNextPage(),
      },
      {
        label: 'sivu869',
        disabled: !stats.canNavigateToPreviousPage,
        persistent: true,
        onCommand: () => reader.view.navigateToPreviousPage(),
      },
    ],
  ])
}

export function createAnnotationContextMenu(reader: Reader, params: AnnotationMenuParams): ContextMenuModel {
  const { ids } = params
  // Ids that are not in the current list are ignored here, though the commands below still pass on
  // all of `ids`.
  const annotations = reader.state.annotations.filter(({ id }) => ids.includes(id))
  // A single annotation that may not be edited disables the whole menu, since the commands act on
  // all of them together.
  const isReadOnly = !annotations.every((annotation) => reader.manager.mayEdit(annotation))
  // With several annotations no colour is ticked, even if they share one.
  const color = annotations.length === 1 ? annotations[0]?.color : undefined
  // `persistent` keeps these items in the menu while they are disabled. createItemGroup would
  // otherwise drop them.
  const always = { disabled: isReadOnly, persistent: true }
  // A conversion is offered only if all are text markups and at least one has another type.
  // Highlights alone get the conversion to underline, and a mix of both gets the two conversions.
  const isMarkup = annotations.every(({ type }) => isTextMarkup(type))
  const sizes = annotations[0] && sizeSliders[annotations[0].type]
  // Compares the entries of the table by identity. Two drawings share one and get a slider,
  // whereas a drawing and a text box do not. Types without a slider share null, which `!!sizes`
  // rules out below.
  const haveSameSizes = annotations.every(({ type }) => sizeSliders[type] === sizes)

  // The extra colours are offered only if every selected type allows them, because the chosen
  // colour is set on all annotations.
  const menu = createMenu('createAnnotationContextMenu', reader, params, [
    colorsFor(annotations.every(({ type }) => readerKinds[type].offersBlack)).map(([label, value]) => ({
      label,
      color: value,
      checked: value === color,
      ...always,
      onCommand: () => reader.updateAnnotations(ids.map((id) => ({ id, color: value }))),
    })),
    [!!sizes && haveSameSizes && { ...sizes.slider(reader, annotations), ...always }],
    textMarkupTypes.map(
      (markup) =>
        isMarkup &&
        annotations.some(({ type }) => type !== markup) && {
          label: textMarkups[markup].conversion,
          ...always,
          onCommand: () => reader.convertAnnotations(ids, markup),
        },
    ),
    [{ label: 'sivu18', ...always, onCommand: () => reader.deleteAnnotations(ids) }],
  ])
  return { ...menu, internal: true }
}

export function createColorContextMenu(reader: Reader, params: Point): ContextMenuModel {
  const { tool, readOnly: disabled } = reader.state
  // The eraser is treated as ink: it gets the colours and the width steps of the ink tool.
  const isEraser = tool.type === 'eraser'
  const isInkOrEraser = isEraser || tool.type === 'ink'
  // Undefined for a tool that makes no annotations. The menu then has only the common colours and
  // no slider.
  const type = isEraser ? 'ink' : annotationTypes.find((one) => one === tool.type)
  const steps = type && sizeSliders[type]?.steps

  const menu = createMenu('createColorContextMenu', reader, params, [
    colorsFor(type !== undefined && readerKinds[type].offersBlack).map(([label, color]) => ({
      label,
      color,
      checked: color === tool.color,
      disabled,
      // Picking a colour while erasing goes back to drawing with that colour. For other tools only
      // the colour changes. The items have no `persistent`, so in a read-only file they are left
      // out instead of greyed out.
      onCommand: () => reader.setTool(isEraser ? { type: 'ink', color } : { color }),
    })),
    [
      isInkOrEraser && {
        label: 'sivu840',
        eraser: true,
        checked: isEraser,
        disabled,
        onCommand: () => reader.setTool({ type: isEraser ? 'ink' : 'eraser' }),
      },
    ],
    [
      steps && {
        slider: true,
        size: tool.size,
        steps,
        onCommand: (size) => reader.setTool({ size }),
      },
    ],
  ])
  return { ...menu, internal: true }
}

export function createThumbnailContextMenu(
  reader: Reader,
  params: Point & { pageIndexes: number[] },
): ContextMenuModel {
  // The angle is never negative: the turn by -90 degrees is passed as 270. One command turns all
  // the given pages.
  const rotate = (label: string, degrees: number): ContextMenuItem => ({
    label,
    disabled: reader.state.readOnly,
    persistent: true,
    onCommand: () => reader.rotatePages(params.pageIndexes, degrees),
  })
  return createMenu('createThumbnailContextMenu', reader, params, [
    reader.options.onRotatePages ? [rotate('sivu874', 270), rotate('sivu875', 90)] : [],
  ])
}

export function createSelectorContextMenu(
  reader: Reader,
  params: Point & { enableClearSelection: boolean },
): ContextMenuModel {
  return createMenu('createSelectorContextMenu', reader, params, [
    [
      {
        label: 'sivu233',
        disabled: !params.enableClearSelection,
        persistent: true,
        // The search text stays, because setFilter keeps the fields that are not given.
        onCommand: () => reader.manager.setFilter({ colors: [], tags: [], authors: [] }),
      },
    ],
  ])
}

const colorsFor = (hasExtraColors: boolean): readonly ColorPair[] =>
  hasExtraColors ? [...ANNOTATION_COLORS, ...EXTRA_INK_AND_TEXT_COLORS] : ANNOTATION_COLORS

/**
 * `steps` is also read on its own by the colour menu, which sets the size of the tool and has no
 * annotations to pass to `slider`.
 */
interface SizeSlider {
  steps: readonly number[]
  slider(reader: Reader, annotations: AnnotationRecord[]): ContextMenuItem
}

const sizeSliders: Record<AnnotationType, SizeSlider | null> = {
  highlight: null,
  underline: null,
  note: null,
  text: { steps: TEXT_ANNOTATION_FONT_SIZE_STEPS, slider: fontSizeSlider },
  image: null,
  ink: { steps: INK_ANNOTATION_WIDTH_STEPS, slider: inkWidthSlider },
}

/**
 * Shows the width of the first annotation, but sets the chosen one on all of them.
 */
function inkWidthSlider(reader: Reader, annotations: AnnotationRecord[]): ContextMenuItem {
  const position = annotations[0]?.position
  return {
    slider: true,
    size: position && hasPaths(position) ? position.width : undefined,
    steps: INK_ANNOTATION_WIDTH_STEPS,
    // Sends only the width, as the manager merges it into the old position and so keeps the paths.
    // The unchanged `sortIndex` goes along because the manager refuses a position without one.
    onCommand: (width) =>
      reader.updateAnnotations(
        annotations.map(({ id, sortIndex }) => ({ id, sortIndex, position: { width } })),
      ),
  }
}

/** The text box keeps its width, and its height is fitted to the text. */
function fontSizeSlider(reader: Reader, annotations: AnnotationRecord[]): ContextMenuItem {
  // Puts the new size into a copy of the position before measuring, so the annotation itself stays
  // untouched until the update.
  const resized = (annotation: AnnotationRecord, fontSize?: number) =>
    reader.options.parts.measureText({
      text: annotation.text,
      position: { ...(annotation.position as RectsPosition), fontSize },
    })
  return {
    slider: true,
    size: (annotations[0]?.position as RectsPosition | undefined)?.fontSize,
    steps: TEXT_ANNOTATION_FONT_SIZE_STEPS,
    onCommand: (fontSize) =>
      reader.updateAnnotations(
        annotations.map((annotation) => {
          // Each box is measured separately, since its height depends on its own text and width.
          const { id, sortIndex } = annotation
          return { id, sortIndex, position: resized(annotation, fontSize) }
        }),
      ),
  }
}

/**
 * The groups of the listeners come after the reader's own and pass through the same filter, so
 * their disabled items need `persistent` as well.
 */
function createMenu(name: string, reader: Reader, params: Point, groups: Groups): ContextMenuModel {
  const all = [...groups, ...appendCustomItemGroups(name, reader, params)]
  return { x: params.x, y: params.y, itemGroups: createItemGroup(all) }
}

/**
 * Drops missing items, then disabled ones without `persistent`, then groups that have become
 * empty. [[false], [a, b]] with `a` disabled becomes [[b]], so no empty group is left to draw.
 */
export const createItemGroup = (groups: Groups): ContextMenuItem[][] =>
  groups
    .map(
      (group) => group.filter((item) => !!item && (!item.disabled || item.persistent)) as ContextMenuItem[],
    )
    .filter((group) => group.length > 0)

/**
 * dispatchEvent runs the listeners before it returns, so `groups` is complete at the end. Each
 * call of `append` adds one group, whatever the number of its items.
 */
export function appendCustomItemGroups(type: string, reader: Reader, params: object): ContextMenuItem[][] {
  const groups: ContextMenuItem[][] = []
  let isOpen = true
  const append = (...items: ContextMenuItem[]) => {
    // By the time of a late call, for example after an await, the groups have been handed on to
    // the menu. The error tells the listener so, where its items would otherwise vanish silently.
    if (!isOpen) throw new Error('Append must be called directly and synchronously in the event')
    groups.push(items)
  }
  window.dispatchEvent(new CustomEvent('customEvent', { detail: { type, reader, params, append } }))
  isOpen = false
  return groups
}
