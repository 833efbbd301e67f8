import { run } from '../programs'

/** Whether the desktop itself is set to dark colours. */
export async function isSystemDark(): Promise<boolean> {
  const [program, args, dark] = question()
  try {
    return dark.test((await run(program, args)).output)
  } catch {
    return false // The program or the setting doesn't exist.
  }
}

function question(): [program: string, args: string[], dark: RegExp] {
  switch (process.platform) {
    case 'darwin':
      return ['defaults', ['read', '-g', 'AppleInterfaceStyle'], /Dark/]
    case 'win32': {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize'
      return ['reg', ['query', key, '/v', 'AppsUseLightTheme'], /0x0\b/]
    }
    default:
      return ['gsettings', ['get', 'org.gnome.desktop.interface', 'color-scheme'], /dark/]
  }
}
