const SIZE_DECLARATION = /(?<![-\w])(?:font|font-size|line-height)\s*:[^;}]*/gi
const ABSOLUTE_SIZE = /(\d*\.?\d+)(px|pt)\b/gi
const UNITS_PER_REM: Record<string, number> = { px: 16, pt: 12 }

/** Converts text sizes in pixels and points to rem. They look the same, but follow the size that the user chooses. */
export const withRelativeTextSizes = (css: string): string =>
  css.replace(SIZE_DECLARATION, (declaration) =>
    declaration.replace(
      ABSOLUTE_SIZE,
      (_size, number: string, unit: string) =>
        `${Number(number) / (UNITS_PER_REM[unit.toLowerCase()] ?? 1)}rem`,
    ),
  )
