// Finds or installs what comes from the system: a browser that draws the windows, ffmpeg for media, 7-Zip for archives,
// fonts, and the programs behind the engines.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, realpathSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { isStamped, root, stamp } from './project.mjs'

const { platform, arch, env } = process

const browsers = ['chromium', 'chromium-browser', 'google-chrome', 'microsoft-edge']
const isLinuxDesktop = platform === 'linux' && Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)
const programs = [
  {
    name: 'A browser of the Chromium family',
    // On other systems only the host knows where to look, and reports a missing browser itself.
    isReady: () => platform !== 'linux' || Boolean(env.SIVU_BROWSER || findOnPath(browsers)),
    debianPackage: 'chromium',
    advice: 'install Chromium, Google Chrome or Microsoft Edge',
  },
  {
    name: 'ffmpeg',
    isReady: () => isLinked('ffmpeg', 'ffmpeg') && isLinked('ffmpeg', 'ffprobe'),
    debianPackage: 'ffmpeg',
    advice: 'install ffmpeg, so that ffmpeg and ffprobe are on the search path',
  },
  {
    name: '7-Zip',
    isReady: () => isLinked('7zip', '7za', ['7za', '7zz']),
    debianPackage: 'p7zip-full',
    advice: "install 7-Zip's program for the command line, so that 7za or 7zz is on the search path",
  },
  {
    name: 'A program for dialogs',
    isReady: () => !isLinuxDesktop || Boolean(findOnPath(['zenity', 'kdialog'])),
    debianPackage: 'zenity',
    advice: 'install zenity, or kdialog on KDE',
  },
  {
    name: 'A font for Chinese and Japanese',
    isReady: () => hasFontFor('zh-cn') && hasFontFor('ja'),
    debianPackage: 'fonts-noto-cjk',
    advice: 'install Noto Sans CJK',
  },
  {
    name: 'A font for emoji',
    isReady: () => hasFontFor('und-zsye'),
    debianPackage: 'fonts-noto-color-emoji',
    advice: 'install Noto Color Emoji',
  },
  {
    name: 'Fonts for translated PDFs',
    isReady: () => hasFontFor('hi') && hasFontFor('th') && hasFontFor('ug'),
    debianPackage: 'fonts-noto-core',
    advice: 'install the Noto fonts',
  },
  {
    name: 'Fonts as wide as those of most papers',
    isReady: () => hasFont('Times New Roman') || hasFont('Liberation Serif'),
    debianPackage: 'fonts-liberation',
    advice: 'install the Liberation fonts',
  },
  onPath('yt-dlp'),
  onPath('pdftoppm', 'poppler-utils'),
  onPath('pocketsphinx_continuous', 'pocketsphinx'),
  {
    name: "PocketSphinx's English model",
    isReady: () => platform !== 'linux' || existsSync('/usr/share/pocketsphinx/model/en-us'),
    debianPackage: 'pocketsphinx-en-us',
    advice: 'install pocketsphinx-en-us',
  },
  // Other systems have voices of their own.
  ...(platform === 'linux' ? [onPath('flite'), onPath('espeak-ng')] : []),
]

/** Only the full set-up gets these. */
const testPrograms = [
  // For the agent's previews of Word files; at 230 MB too large to install unasked.
  platform === 'linux'
    ? atPath('/usr/lib/libreoffice/program/libswlo.so', 'libreoffice-writer')
    : onPath('soffice', 'LibreOffice'),
  onPath('qpdf'),
  onPath('git'),
  onPath('unzip'),
  onPath('pandoc'),
  onPath('java', 'default-jre-headless'),
  atPath('/usr/share/java/epubcheck.jar', 'epubcheck'),
  ...(platform === 'linux' ? [onPath('dbus-daemon')] : []),
  ...(platform === 'linux'
    ? [atPath('/usr/lib/chromium/chromium-headless-shell', 'chromium-headless-shell')]
    : []),
  // A library on a network drive.
  ...(platform === 'linux'
    ? [onPath('sshfs'), atPath('/usr/lib/openssh/sftp-server', 'openssh-sftp-server')]
    : []),
]

/** The servers that the sync is tested against. */
const webdavServers = [
  onPath('rclone'),
  atPath('/usr/sbin/apache2', 'apache2-bin'),
  atPath('/usr/sbin/nginx', 'nginx-light'),
  atPath('/usr/lib/nginx/modules/ngx_http_dav_ext_module.so', 'libnginx-mod-http-dav-ext'),
]

export function installPrograms() {
  installMissing(programs)
  linkNode()
}

export const installTestPrograms = () => installMissing([...testPrograms, ...webdavServers])

function atPath(path, debianPackage) {
  return {
    name: path,
    isReady: () => existsSync(path),
    debianPackage,
    advice: `install Debian's ${debianPackage}`,
  }
}

function onPath(program, debianPackage = program) {
  return {
    name: program,
    isReady: () => Boolean(findOnPath([program])),
    debianPackage,
    advice: `install ${debianPackage}, so that ${program} is on the search path`,
  }
}

/** Installs missing programs if it has the rights. For the others, it prints how to get them. */
function installMissing(wanted) {
  let missing = wanted.filter((program) => !program.isReady())
  if (missing.length && process.getuid?.() === 0 && findOnPath(['apt-get'])) {
    installDebianPackages(missing.map((program) => program.debianPackage))
    missing = missing.filter((program) => !program.isReady())
  }
  for (const { name, advice } of missing) console.error(`${name} is missing: ${advice}.`)
}

function installDebianPackages(names) {
  console.log(`Installing ${names.join(', ')} with apt-get …`)
  try {
    updateDebianIndex()
    runAptGet('install', '-y', '-qq', '--no-install-recommends', ...names)
  } catch (error) {
    console.error(error.message)
  }
}

let isIndexFresh = false

/** Only root can do this. Other users download with the index that the system has. */
export function updateDebianIndex() {
  if (isIndexFresh || process.getuid?.() !== 0) return
  runAptGet('update', '-qq')
  isIndexFresh = true
}

const APT_POLL_MS = 3000
const MAX_APT_WAIT_MS = 15 * 60 * 1000 // A fresh system may have hundreds of updates to install.

/** Waits while another program uses apt. The option of apt itself for this covers only one of its locks. */
function runAptGet(...args) {
  const options = {
    stdio: ['ignore', 'ignore', 'pipe'],
    encoding: 'utf8',
    env: { ...env, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C' },
  }
  const end = Date.now() + MAX_APT_WAIT_MS
  for (let isAnnounced = false; ; isAnnounced = true) {
    const { status, stderr, error } = spawnSync('apt-get', args, options)
    if (error) throw error
    const isLocked = status !== 0 && stderr.includes('Could not get lock')
    if (!isLocked || Date.now() > end) {
      process.stderr.write(stderr)
      if (status !== 0) throw new Error(`apt-get ${args[0]} has failed`)
      return
    }
    if (!isAnnounced) console.log('Waiting for the system, which is installing updates …')
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, APT_POLL_MS)
  }
}

/**
 * The host looks for these programs in a folder for each system, except on macOS under names that end in ".exe". The
 * video tool looks there too, by the plain names.
 */
function isLinked(folder, program, names = [program]) {
  const fileNames =
    platform === 'linux' ? [`${program}.exe`, program] : [platform === 'win32' ? `${program}.exe` : program]
  return fileNames.every((fileName) => link(folder, fileName, () => findOnPath(names)))
}

/** The video tool runs under the Node.js that sets Sivu up. */
const linkNode = () => link('node', platform === 'win32' ? 'node.exe' : 'node', () => process.execPath)

/** Returns false when the program is missing. */
function link(folder, fileName, findProgram) {
  const path = join(root, 'resources', folder, platform, arch, fileName)
  if (existsSync(path)) return true
  const program = findProgram()
  if (!program) return false
  mkdirSync(dirname(path), { recursive: true })
  rmSync(path, { force: true }) // The link may lead to a program that has moved.
  if (platform === 'win32')
    copyFileSync(realpathSync(program), path) // On Windows, links need special rights.
  else symlinkSync(program, path)
  return true
}

const hasFontFor = (language) => hasFont(`:lang=${language}`)

/** `pattern` is a pattern of fontconfig. Returns true on other systems, which have all needed fonts. */
function hasFont(pattern) {
  if (platform !== 'linux') return true
  const name = `font-${pattern.replace(/\W+/g, '-')}`
  if (isStamped(name, fontsMark())) return true
  const isThere = spawnSync('fc-list', ['-q', pattern]).status === 0
  if (isThere) stamp(name, fontsMark())
  return isThere
}

/** Changes when a package adds or removes fonts. Searching for a font takes longer than all other checks together. */
function fontsMark() {
  const times = ['', 'opentype', 'truetype'].map((folder) => {
    return statSync(join('/usr/share/fonts', folder), { throwIfNoEntry: false })?.mtimeMs
  })
  return times.join(' ')
}

export function findOnPath(names) {
  const folders = (env.PATH ?? '').split(delimiter)
  const suffix = platform === 'win32' ? '.exe' : ''
  const paths = names.flatMap((name) => folders.map((folder) => join(folder, name + suffix)))
  return paths.find((path) => existsSync(path))
}
