/*
 * Exports the shared engine table unchanged as the screen of this engine.
 */
import { defineScreen, EngineTable } from '../common/screen'

export default defineScreen(EngineTable)
