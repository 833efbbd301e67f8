// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { replaceUndrawablePictures } from './undrawable-pictures'

// The first image stays because the start of its data is recognised, although its type is generic.
// The second claims to be a PNG but its data does not match.
test('pictures that no browser shows become placeholders of their size, whatever their type is said to be', () => {
  const png = 'data:application/octet-stream;base64,iVBORw0KGgo='
  const emf = 'data:image/png;base64,AQAAAGwAAAA='
  document.body.innerHTML = `<div class="docx">
    <img src="${png}"><img src="${emf}" style="width: 300pt; height: 90pt"><img src="null">
    <svg style="width: 2in; height: 20px"><image href="${emf}"></image></svg></div>`
  // Sizes are converted to pixels: 300pt × 96/72 = 400, 90pt × 96/72 = 120 and 2in × 96 = 192. For
  // the last picture the whole svg is replaced, not just the image in it.
  replaceUndrawablePictures(document)
  const shown = [...(document.querySelector('.docx')?.children ?? [])] as HTMLElement[]
  expect(shown.map(({ localName, style }) => `${localName} ${style.width} ${style.height}`)).toEqual([
    'img  ',
    'span 400px 120px',
    'span  ',
    'span 192px 20px',
  ])
})
