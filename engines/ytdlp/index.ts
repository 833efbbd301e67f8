/*
 * Joins the operations of this engine into one instance; describeEngines returns a list, here with
 * yt-dlp alone.
 */
import { defineEngine } from '../common/engine'
import { analyze } from './analyze'
import { downloadSubtitle } from './download-subtitle'
import { downloadVideo } from './download-video'
import { describeYtdlp } from './program'

export const getInstance = defineEngine({
  analyze,
  downloadVideo,
  downloadSubtitle,
  describeEngines: async (context) => [await describeYtdlp(context)],
})
