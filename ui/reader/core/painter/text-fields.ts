/*
 * Keeps one textarea in the page's layer for each text box that belongs to the page and was not
 * imported as external. The existing fields are looked up by annotation id, reused or added, and
 * those left over are removed. Styles, text and the disabled state are written only where they
 * differ, so a repaint can run while somebody is typing.
 */
import { applyTransform, getCenterRect } from '../../../../base/pdf/geometry'
import type {
  AnnotationRecord,
  Matrix,
  PageViewport,
  Rect,
  RectsPosition,
  ViewerPageView,
} from '../../../../base/pdf/types'
import { readerKinds } from '../../reader-kinds'
import { getTextFont } from '../view/text-measure'
import { penColor } from './marks'

export interface TextFieldOptions {
  canEdit(annotation: AnnotationRecord): boolean
  isDark: boolean
  /** Called when a field gets the focus. Popups then close. */
  onFocus(): void
}

/**
 * Updates the editable fields on a page to match its text boxes. Fields that match already are not touched, and keep
 * their caret.
 */
export function updateTextFields(
  { id, div, viewport }: ViewerPageView,
  annotations: readonly AnnotationRecord[],
  options: TextFieldOptions,
) {
  const boxes = annotations.filter(
    ({ type, position, isExternal }) =>
      readerKinds[type].isTextBox && !isExternal && position.pageIndex === id - 1,
  )
  let layer = div.querySelector<HTMLElement>(':scope > .customAnnotationLayer')
  // A page without text boxes gets no layer. An existing layer is still gone through, because its
  // last fields may have to be removed.
  if (!layer && !boxes.length) return
  if (!layer) {
    layer = div.ownerDocument.createElement('div')
    layer.className = 'customAnnotationLayer'
    div.append(layer)
  }
  const fields = new Map(
    Array.from(layer.querySelectorAll<HTMLTextAreaElement>('.textAnnotation'), (field) => [
      field.dataset.id,
      field,
    ]),
  )
  for (const annotation of boxes) {
    const field = fields.get(annotation.id) ?? addField(layer, annotation.id, options)
    // What stays in the map after the loop has no text box any more.
    fields.delete(annotation.id)
    updateField(field, annotation, viewport, options)
  }
  for (const field of fields.values()) field.remove()
}

function addField(layer: HTMLElement, id: string, { onFocus }: TextFieldOptions): HTMLTextAreaElement {
  const field = layer.ownerDocument.createElement('textarea')
  field.dataset.id = id
  field.dir = 'auto'
  field.className = 'textAnnotation'
  field.spellcheck = false
  field.addEventListener('focus', onFocus)
  field.addEventListener('blur', () => field.classList.remove('focusable'))
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    // Handlers further up do not get this Escape, which only ends the typing.
    event.stopPropagation()
    field.blur()
  })
  layer.append(field)
  return field
}

function updateField(
  field: HTMLTextAreaElement,
  annotation: AnnotationRecord,
  viewport: PageViewport,
  options: TextFieldOptions,
) {
  const { text, color, position } = annotation
  const isReadOnly = !options.canEdit(annotation)
  const style = styleOf(position as RectsPosition, penColor(color, options.isDark), viewport)
  if (field.getAttribute('style') !== style) field.setAttribute('style', style)
  // The data attribute holds the last text taken from the record, not what is typed. If the record
  // says "ab" and the user has typed "abc", a repaint finds "ab" in both places and leaves the
  // field alone. Once the record says "abc" too, the value already matches and is not assigned.
  if (field.dataset.text !== text) {
    field.dataset.text = text
    if (field.value !== text) field.value = text
  }
  if (field.disabled !== isReadOnly) field.disabled = isReadOnly
}

/** Lengths are multiples of the page's scale factor, so that fields follow the zoom without an update. */
function styleOf(
  { rects, fontSize = 0, rotation = 0 }: RectsPosition,
  color: string,
  viewport: PageViewport,
) {
  const rect = rects[0] as Rect
  // CSS rotates an element about its middle by default, so the box is placed by its centre: a
  // centre at 100 and a width of 40 give a left edge of 80.
  const [x, y] = applyTransform(getCenterRect(rect).slice(0, 2) as [number, number], atFullSize(viewport))
  const [width, height] = [rect[2] - rect[0], rect[3] - rect[1]]
  const scaled = (length: number) => `calc(${length}px * var(--scale-factor))`
  return Object.entries({
    left: scaled(x - width / 2),
    top: scaled(y - height / 2),
    'min-width': scaled(fontSize),
    'min-height': scaled(fontSize),
    width: scaled(width),
    height: scaled(height),
    color,
    'font-size': scaled(fontSize),
    'font-family': getTextFont(),
    transform: `rotate(${viewport.rotation - rotation}deg)`,
  })
    .map(([name, value]) => `${name}: ${value}`)
    .join('; ')
}

/**
 * Takes the zoom out of the transform: at scale 2, [2, 0, 0, -2, 0, 1600] becomes [1, 0, 0, -1, 0,
 * 800].
 */
const atFullSize = ({ transform, scale }: PageViewport) => transform.map((value) => value / scale) as Matrix
