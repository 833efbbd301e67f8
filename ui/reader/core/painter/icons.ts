// Draws the icons on pages. Each icon has its own units, so callers scale the context first.

export type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** A tag with a notch; 10 units wide and high. */
export function drawNote(context: Context, color: string) {
  fillShape(context, color, [2, 0, 8, 0, 8, 9, 5, 7.5, 2, 9])
  fillShape(context, 'rgba(0, 0, 0, 0.1)', [5, 7.5, 8, 9, 5, 8.3, 2, 9])
  context.fillStyle = 'rgba(0, 0, 0, 0.15)'
  context.beginPath()
  context.arc(5, 2, 0.6, 0, 2 * Math.PI)
  context.fill()
}

function fillShape(context: Context, color: string, [x = 0, y = 0, ...others]: number[]) {
  context.fillStyle = color
  context.beginPath()
  context.moveTo(x, y)
  for (let i = 0; i + 1 < others.length; i += 2) context.lineTo(others[i] as number, others[i + 1] as number)
  context.fill()
}

/** A speech bubble with two lines of text; 8 units wide and high. */
export function drawComment(context: Context, color: string) {
  context.fillStyle = color
  context.beginPath()
  context.moveTo(1, 1)
  context.lineTo(6, 1)
  context.quadraticCurveTo(7, 1, 7, 2)
  context.lineTo(7, 5)
  context.lineTo(5, 7)
  context.lineTo(2, 7)
  context.quadraticCurveTo(1, 7, 1, 6)
  context.lineTo(1, 2)
  context.quadraticCurveTo(1, 1, 2, 1)
  context.fill()
  context.fillStyle = 'rgba(255, 255, 255, 0.8)'
  context.fillRect(2.5, 2.5, 3, 0.7)
  context.fillRect(2.5, 4, 2, 0.7)
}
