/** Pictures on the clipboard. Text that is there as well is pasted only without them. */
export function pastedImages({ files, items }: DataTransfer): File[] {
  const images = [...files].filter(isImage)
  if (images.length) return images
  return [...items].filter(isImage).flatMap((item) => item.getAsFile() ?? [])
}

const isImage = ({ type }: { type: string }) => type.toLowerCase().startsWith('image/')
