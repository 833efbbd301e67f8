/*
 * Types a function that takes and returns lists of boxes, each given by its corner points.
 */
import type { OcrTextBox } from '../../bridge/records'

type Box = OcrTextBox['boxes']

export function inReadingOrder(boxes: Box[]): Box[]
