/*
 * Runs the settings stops through the shared tour, under the tour's own time limit.
 */
import { test } from 'vitest'
import { settingStops } from '../tour/stops'
import { TOUR_TIMEOUT_MS, takeTour } from '../tour/take-tour'

test(
  'no page of the settings has a text in another language, a cut label, a button out of sight or an error',
  () => takeTour(settingStops),
  TOUR_TIMEOUT_MS,
)
