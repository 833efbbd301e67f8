const SIZE_DECLARATION = /(?<![-\w])(?:font|font-size|line-height)\s*:[^;}]*/gi
const ABSOLUTE_SIZE = /(\d*\.?\d+)(px|pt)\b/gi
const UNITS_PER_REM: Record<string, number> = { px: 16, pt: 12 }

/** Texts in pixels or points keep their size whatever size the reader chooses. In rem they look the same, and follow it. */
export const withRelativeTextSizes = (css: string): string =>
  css.replace(SIZE_DECLARATION, (declaration) =>
    declaration.replace(
      ABSOLUTE_SIZE,
      (_size, number: string, unit: string) =>
        `${Number(number) / (UNITS_PER_REM[unit.toLowerCase()] ?? 1)}rem`,
    ),
  )
