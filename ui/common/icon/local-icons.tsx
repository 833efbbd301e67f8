import type { SVGAttributes } from 'react'

/** Vector data kept with the window: the view box, and the markup inside the outer element. */
export interface LocalIconData {
  left: number
  top: number
  width: number
  height: number
  body: string
}

/** These icons take precedence over all other collections. */
export const localIconMap: ReadonlyMap<string, LocalIconData> = new Map([
  [
    'mdi:alpha-b-circle-outline',
    letterMark('M9.5 12h3.250a2.250 2.250 0 0 1 0 4.500H9.500v-9h2.750a2.250 2.250 0 0 1 0 4.500'),
  ],
  [
    'mdi:alpha-g-circle-outline',
    letterMark('M14.500 9.500a3 3 0 0 0-5.250 1.750v1.500a2.750 3 0 0 0 5.500 0h-2.250'),
  ],
])

/** A letter in a ring, drawn like the main set. */
function letterMark(path: string): LocalIconData {
  const body = `<g fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round"><circle cx="12" cy="12" r="9"/><path d="${path}"/></g>`
  return { left: 0, top: 0, width: 24, height: 24, body }
}

type Length = number | string

export interface IconSizes {
  width?: Length
  height?: Length
  size?: Length
}

export const defaultSize = ({ size, width, height }: IconSizes): Length => size ?? width ?? height ?? '1em'

interface LocalIconProps extends IconSizes, Omit<SVGAttributes<SVGSVGElement>, keyof IconSizes> {
  iconData: LocalIconData
}

export function LocalIcon({ iconData, width, height, size, ...attributes }: LocalIconProps) {
  const length = defaultSize({ size, width, height })
  return (
    <svg
      xmlns="http://www.w3.org/2000/svg"
      viewBox={[iconData.left, iconData.top, iconData.width, iconData.height].join(' ')}
      width={width ?? length}
      height={height ?? length}
      fill="currentColor"
      aria-hidden={attributes['aria-label'] ? undefined : true}
      focusable="false"
      // biome-ignore lint/security/noDangerouslySetInnerHtml: our own data, above
      dangerouslySetInnerHTML={{ __html: iconData.body }}
      {...attributes}
    />
  )
}
