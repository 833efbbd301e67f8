/*
 * Runs the dialog stops through the shared tour, under the tour's own time limit.
 */
import { test } from 'vitest'
import { dialogStops } from '../tour/stops'
import { TOUR_TIMEOUT_MS, takeTour } from '../tour/take-tour'

test(
  'no dialog has a text in another language, a cut label, a button out of sight or an error',
  () => takeTour(dialogStops),
  TOUR_TIMEOUT_MS,
)
