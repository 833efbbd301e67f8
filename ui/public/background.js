// Only this worker can open windows without an address bar. The host calls this function and does everything else itself.
// A browser profile keeps the first version of this file that it has run. The names that the host uses must never change:
// with another name, no window would open for anybody who has used an earlier version.
globalThis.openWindow = async (url, wanted) => {
  const displays = await chrome.system.display.getInfo()
  const { workArea } = displays.find((display) => display.isPrimary) ?? displays[0]
  const width = Math.min(wanted.width, workArea.width)
  const height = Math.min(wanted.height, workArea.height)
  const left = workArea.left + Math.round((workArea.width - width) / 2)
  const top = workArea.top + Math.round((workArea.height - height) / 2)
  await chrome.windows.create({ url, type: 'popup', left, top, width, height })
}

globalThis.tellHost?.('started')
