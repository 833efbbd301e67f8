/** The codes of pdf.js for the steps of a path, and how many numbers follow each. */
export const PATH_STEPS = { moveTo: 0, lineTo: 1, closePath: 4 }
export const PATH_STEP_LENGTHS = [2, 2, 6, 4, 0]
