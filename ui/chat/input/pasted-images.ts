/** Returns the pictures of a paste event. Text that was copied with them is not pasted. */
export function pastedImages({ files, items }: DataTransfer): File[] {
  const images = [...files].filter(isImage)
  if (images.length) return images
  return [...items].filter(isImage).flatMap((item) => item.getAsFile() ?? [])
}

const isImage = ({ type }: { type: string }) => type.toLowerCase().startsWith('image/')

/** Returns pictures that the paste event lacked. It is too late then to cancel the event, so its text is pasted too. */
export async function readClipboardImages(): Promise<File[]> {
  const images: File[] = []
  try {
    for (const entry of (await navigator.clipboard?.read()) ?? []) {
      const type = entry.types.find((type) => isImage({ type }))
      if (!type) continue
      const name = `pasted-image-${Date.now()}-${images.length}.${extensionOf(type)}`
      images.push(new File([await entry.getType(type)], name, { type }))
    }
    return images
  } catch (error) {
    console.warn('[ChatInputArea] async clipboard image read failed', error)
    return []
  }
}

const extensionOf = (type: string) =>
  type.split('/')[1]?.replace('jpeg', 'jpg').replace('svg+xml', 'svg') || 'png'
