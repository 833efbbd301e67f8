// Draws the glyph that an icon id names. Stored records hold such ids, some from collections that are no longer used.
import type { ComponentPropsWithRef } from 'react'
import { findGlyph, unknownGlyph } from './glyphs'
import { legacyFolderIconAliases } from './legacy-aliases'
import { defaultSize, type IconSizes, LocalIcon, localIconMap } from './local-icons'
import { secondaryIcons } from './secondary-icons'

interface IconProps extends IconSizes, Omit<ComponentPropsWithRef<'svg'>, keyof IconSizes> {
  /** A collection, a colon and a glyph's name: "lucide:folder". */
  icon?: string
  /** Used when `icon` is empty. */
  name?: string
}

export function Icon({ icon, name, width, height, size, ...attributes }: IconProps) {
  const sizes = { width, height, size }
  const localData = localIconMap.get(icon || name || '')
  if (localData) return <LocalIcon iconData={localData} {...sizes} {...attributes} />

  const { kind, component: Glyph } = resolveIconComponent({ icon, name })
  const length = defaultSize(sizes)
  const boxed = { width: width ?? length, height: height ?? length }
  return (
    <Glyph
      size={length}
      {...boxed}
      aria-hidden={attributes['aria-label'] ? undefined : true}
      focusable="false"
      {...attributes}
      // Glyphs of the second collection take one size for both sides.
      style={kind === 'secondary' ? { ...attributes.style, ...boxed } : attributes.style}
    />
  )
}

export function resolveIconComponent({ icon, name }: Pick<IconProps, 'icon' | 'name'>) {
  const id = icon || name || ''
  const secondary = secondaryIcons.get(id)
  if (secondary) return { kind: 'secondary', component: secondary } as const
  return {
    kind: 'main',
    component: findGlyph(legacyFolderIconAliases.get(id) ?? id) ?? unknownGlyph,
  } as const
}
