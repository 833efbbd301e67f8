/** Files that a system would run instead of showing: programs, scripts, installers, and links that start others. */
const PROGRAM_ENDINGS = new Set(
  [
    'appinstaller appref-ms appx appxbundle application bat chm cmd com cpl diagcab exe gadget hta inf ins isp',
    'jar jnlp js jse library-ms lnk msc msi msix msixbundle msp mst pif ps1 ps1xml ps2 psc1 psm1 reg scf scr sct',
    'search-ms settingcontent-ms shb shs theme themepack url vb vbe vbs website ws wsc wsf wsh xbap',
    'command fileloc inetloc mpkg pkg scpt term terminal tool webloc',
    'appimage bash bin csh deb desktop elf fish flatpak flatpakref flatpakrepo kdelnk ksh out pl py pyc pyw pyz',
    'rb rpm run sh snap tcl zsh',
  ].flatMap((endings) => endings.split(' ')),
)

/** Ignores dots and spaces at the end of a name, as Windows does. */
export const endingOf = (path: string): string =>
  /[^\\/]\.([^\\/.]+)$/.exec(path.replace(/[. ]+$/, ''))?.[1]?.toLowerCase() ?? ''

export const isProgramName = (path: string): boolean => PROGRAM_ENDINGS.has(endingOf(path))
