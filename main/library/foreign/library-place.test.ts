/*
 * Tests which paths a restore may use for a library, first for places that a backup names and then
 * for places that the user has chosen.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { userDataFolder } from '../../host'
import { temporaryLibrary } from '../testing/fixtures'
import { isPlaceForChosenLibrary, isPlaceForLibrary } from './library-place'

const place = temporaryLibrary()

test('a foreign library lies neither where programs look for code nor behind a link that leads there', async () => {
  const userData = userDataFolder()
  mkdirSync(join(place.root, '.config'))
  symlinkSync(userData, join(place.root, 'link'))
  // The path with ".." is refused because `resolve` changes it, "Papers" because it lacks the
  // ending ".library". The path through "link" passes those checks and is caught only once the
  // link is resolved.
  const verdicts = {
    [join(place.root, 'elsewhere/Papers.library')]: true,
    [place.library]: true,
    [join(userData, 'versions/99.0.0.library')]: false,
    [join(userData, 'integration/evil@1.library')]: false,
    [`/proc/self/root${join(userData, 'versions/99.0.0.library')}`]: false,
    [join(place.root, 'link/versions/99.0.0.library')]: false,
    [`${place.root}/x/../user-data/versions/99.0.0.library`]: false,
    [join(place.root, '.config/autostart/x.library')]: false,
    [join(import.meta.dirname, 'x.library')]: false,
    [join(place.root, 'Papers')]: false,
    'relative.library': false,
  }
  // The path stands beside the verdict so that a failure shows which one was wrong.
  for (const [path, verdict] of Object.entries(verdicts))
    expect([path, await isPlaceForLibrary(path)]).toEqual([path, verdict])
  // The user may choose a hidden folder, but none of the application's own.
  expect(await isPlaceForChosenLibrary(join(place.root, '.config/x.library'))).toBe(true)
  // The library itself doesn't exist yet, so `realPlace` resolves its parent, the link, and
  // appends the name. That lands in the folder of user data.
  expect(await isPlaceForChosenLibrary(join(place.root, 'link/x.library'))).toBe(false)
})
