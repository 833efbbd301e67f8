/*
 * Serves convertPdf to the engine, which calls it by name.
 */
import { serve } from '../common/child/serve'
import { convertPdf } from './convert'

export const operations = { convertPdf }

serve(operations)
