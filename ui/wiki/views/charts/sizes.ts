// The final sizes of the charts, which their placeholders need before the charts are loaded.
export const BAR_ROW_PX = 22
export const AXIS_HEIGHT_PX = 24
export const DONUT_PX = 112
export const TREND_HEIGHT_PX = 160
