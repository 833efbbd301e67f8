/*
 * Assembles the speech recognition engine from its operations. Listing the models and checking
 * whether one exists are the same function, so both answer with the whole list.
 */
import { defineEngine } from '../common/engine'
import { describeProgram } from '../common/engine-status'
import { listServices } from '../common/service-models'
import { downloadModel, listModels } from './models'
import { POCKETSPHINX } from './recognizers/pocketsphinx'
import { describeWhisperCpp } from './recognizers/whisper-cpp'
import { transcript } from './transcript'

export const getInstance = defineEngine({
  transcript,
  modelLists: listModels,
  checkModelExists: listModels,
  downloadModel,
  listServices,
  // If either description fails, the whole answer fails.
  describeEngines: (context) =>
    Promise.all([describeWhisperCpp(context), describeProgram(context, POCKETSPHINX)]),
})
