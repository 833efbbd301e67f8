// @vitest-environment jsdom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { Icon, resolveIconComponent } from '.'
import { findGlyph } from './glyphs'
import { legacyFolderIconAliases } from './legacy-aliases'
import { secondaryIcons } from './secondary-icons'

/**
 * Renders to a string, so that two icons can be compared by their markup.
 */
const draw = (...props: Parameters<typeof Icon>) => renderToStaticMarkup(<Icon {...props[0]} />)

const folderIcons =
  'folder folder-open star heart bookmark gift rocket bug bell image message-circle shopping-bag aperture sun flame plane snowflake fish palette chart-pie cloud-download pin user-round alarm-clock leaf music4 gamepad2 camera globe zap'
const colorIcons =
  'coffee cake-slice cherry flower-2 tree-pine carrot paw-print pizza gem moon-star sparkles umbrella waves trophy lamp key-round lightbulb headphones bike smile cloud-sun cloud-moon sailboat'

test('every id that is offered, stored or used by a screen has its glyph', () => {
  const offered = `${folderIcons} ${colorIcons} route`.split(' ').map((name) => `lucide:${name}`)
  const ids = [
    ...offered,
    ...legacyFolderIconAliases.values(),
    'material-symbols:translate',
    'mdi:robot-outline',
  ]
  // Compares the list of failing ids with an empty one, so that a failure names the glyphs that
  // are missing.
  expect(ids.filter((id) => !findGlyph(id))).toEqual([])
  // The 92 older ids lead to 66 different values, so some share a glyph. Adding or removing an
  // alias changes the first number.
  expect([legacyFolderIconAliases.size, new Set(legacyFolderIconAliases.values()).size]).toEqual([92, 66])
})

test('older ids draw the glyph that stands for them, unknown ones a folder', () => {
  expect(draw({ icon: 'twemoji:crab' })).toBe(draw({ name: 'lucide:shell' }))
  expect(draw({ icon: 'no-such:icon' })).toBe(draw({ icon: 'lucide:folder' }))
  expect(draw({})).toContain('<svg')
  expect(draw({ icon: 'simple-icons:openai' })).toBe(draw({ icon: 'streamline-logos:openai-logo' }))
  // Compares the component itself, because the markup would not tell which collection it came
  // from.
  expect(resolveIconComponent({ icon: 'academicons:arxiv' })).toEqual({
    kind: 'secondary',
    component: secondaryIcons.get('academicons:arxiv'),
  })
})

// One id for each way of drawing: the main set, the second collection and the local vector data.
test.each(['lucide:star', 'academicons:arxiv', 'mdi:alpha-b-circle-outline'])(
  'sizes and names of %s',
  (icon) => {
    expect(draw({ icon })).toMatch(/width="1em" height="1em".*aria-hidden="true"/)
    // One given side serves for both, so a width of 20 also gives a height of 20.
    expect(draw({ icon, width: 20 })).toMatch(/width="20" height="20"/)
    // The second collection carries two different sides in its style, the others in their
    // attributes, so either form passes.
    expect(draw({ icon, width: 24, height: 16 })).toMatch(/width="24" height="16"|width:24px;height:16px/)
    // A labelled icon has a meaning of its own and must stay visible to screen readers.
    expect(draw({ icon, 'aria-label': 'Star' })).not.toContain('aria-hidden')
  },
)
