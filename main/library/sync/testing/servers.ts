// Starts real WebDAV servers on loopback, each in a folder of its own and without a system service.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { freePort } from '../../../../tests/free-port'

/** Real addresses usually have a path, and code that ignores it must fail here. */
const BASE = '/remote.php/dav'
export const account = { username: 'ann', password: 'pässwort 密码' }

type Command = (folder: string, port: number) => [program: string, ...args: string[]]

const commands = {
  rclone: (folder, port) => [
    'rclone',
    ...['serve', 'webdav', join(folder, 'files'), `--addr=127.0.0.1:${port}`, `--baseurl=${BASE}`],
    ...[`--user=${account.username}`, `--pass=${account.password}`, '--config=/dev/null'],
    '--dir-cache-time=0', // With its cache, rclone wouldn't notice what a test changes in the folder.
  ],
  apache: (folder, port) => apache(folder, port, 'basic'),
  'apache-digest': (folder, port) => apache(folder, port, 'digest'),
  nginx,
} satisfies Record<string, Command>

export type ServerKind = keyof typeof commands
export const serverKinds = Object.keys(commands) as ServerKind[]

export interface WebdavServer {
  url: string
  /** The folder that it serves. */
  files: string
  stop(): Promise<void>
}

export async function startServer(kind: ServerKind): Promise<WebdavServer> {
  const folder = mkdtempSync(join(tmpdir(), 'sivu-dav-'))
  // `mkdtempSync` makes a folder that only its owner can enter, so the parent needs the wider mode
  // as well as its two subfolders. `chmodSync` sets it because the umask would narrow a mode given
  // to `mkdirSync`.
  for (const path of [folder, join(folder, 'files'), join(folder, 'temp')]) {
    mkdirSync(path, { recursive: true })
    chmodSync(path, 0o777) // Apache and nginx run as nobody when root starts them.
  }
  const { username, password } = account
  // The two password files differ in form: `basic` holds the raw SHA-1 digest in base64, `digest`
  // holds the hex MD5 of user, realm and password. The realm `dav` has to equal `AuthName` in
  // Apache's configuration, or digest logins fail. The file names equal the scheme names, from
  // which `apache` builds the path for `AuthUserFile`.
  const basic = createHash('sha1').update(password).digest('base64')
  const digest = createHash('md5').update(`${username}:dav:${password}`).digest('hex')
  writeFileSync(join(folder, 'basic'), `${username}:{SHA}${basic}\n`)
  writeFileSync(join(folder, 'digest'), `${username}:dav:${digest}\n`)

  const port = await freePort()
  const [program, ...args] = commands[kind](folder, port)
  // Apache signals its whole process group when it stops.
  const child = spawn(program, args, { stdio: 'ignore', detached: true })
  const kill = () => child.kill()
  // The detached server would outlive a test process that ends without calling `stop`.
  process.once('exit', kill)
  // Rejects when the program can't be started, for example because it isn't installed, since
  // `once` turns an `error` event into a rejection.
  await once(child, 'spawn')
  // Has to be created this early: `once` misses events that were emitted before it was called, and
  // `stop` would then wait forever for a server that had already ended.
  const ended = once(child, 'exit')
  while (!(await isListening(port))) {
    // The folder is left in place here, so that its configuration and any log can be read.
    if (child.exitCode !== null) throw new Error(`${kind} did not start; see ${folder}`)
    await wait(20)
  }
  return {
    url: `http://127.0.0.1:${port}${BASE}`,
    files: join(folder, 'files'),
    async stop() {
      process.off('exit', kill)
      kill()
      // The folder may only go once the server has ended, as the server keeps its files there.
      await ended
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

function apache(folder: string, port: number, scheme: 'basic' | 'digest'): ReturnType<Command> {
  const modules = `mpm_event authz_core authz_user authn_core authn_file auth_${scheme} alias dir dav dav_fs`
  // For example, the scheme `digest` puts `auth_digest` in the list, which loads
  // `auth_digest_module` from `mod_auth_digest.so`.
  const loads = modules
    .split(' ')
    .map((name) => `LoadModule ${name}_module /usr/lib/apache2/modules/mod_${name}.so`)
  const configuration = `
    ${loads.join('\n')}
    ServerName localhost
    Listen 127.0.0.1:${port}
    User nobody
    Group nogroup
    PidFile ${folder}/pid
    ErrorLog ${folder}/log
    DavLockDB ${folder}/temp/locks
    Alias ${BASE} ${folder}/files
    <Location ${BASE}>
      Dav On
      AuthType ${scheme}
      AuthName dav
      AuthUserFile ${folder}/${scheme}
      Require valid-user
    </Location>`
  writeFileSync(join(folder, 'httpd.conf'), configuration)
  // `FOREGROUND` keeps Apache from detaching itself. The spawned child is then the server, so
  // killing it and waiting for its exit work. `daemon off` does the same for nginx.
  return ['/usr/sbin/apache2', '-d', folder, '-f', 'httpd.conf', '-DFOREGROUND']
}

function nginx(folder: string, port: number): ReturnType<Command> {
  // Points all five of nginx's temporary paths into the test's folder instead of its built-in
  // locations, which the current user may be unable to write to.
  const temporary = ['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi'].map(
    (use) => `${use}_temp_path ${folder}/temp;`,
  )
  // nginx's own DAV module lacks PROPFIND, LOCK and UNLOCK, hence the extension module and its
  // lock zone. A `client_max_body_size` of 0 lifts the default limit of 1 MB, above which uploads
  // would get a 413.
  const configuration = `
    load_module /usr/lib/nginx/modules/ngx_http_dav_ext_module.so;
    daemon off; pid ${folder}/pid; error_log ${folder}/log;
    events {}
    http {
      access_log off;
      ${temporary.join(' ')}
      dav_ext_lock_zone zone=locks:1m;
      server {
        listen 127.0.0.1:${port};
        location ${BASE} {
          alias ${folder}/files;
          client_max_body_size 0;
          dav_methods PUT DELETE MKCOL COPY MOVE;
          dav_ext_methods PROPFIND OPTIONS LOCK UNLOCK;
          dav_ext_lock zone=locks;
          auth_basic dav; auth_basic_user_file ${folder}/basic;
        }
      }
    }`
  writeFileSync(join(folder, 'nginx.conf'), configuration)
  return ['/usr/sbin/nginx', '-p', folder, '-c', 'nginx.conf', '-e', 'log']
}

/**
 * Resolves to false instead of rejecting when the connection is refused, so that `startServer` can
 * simply ask again.
 */
const isListening = (port: number) =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, '127.0.0.1', () => {
      socket.end()
      resolve(true)
    }).on('error', () => resolve(false))
  })
