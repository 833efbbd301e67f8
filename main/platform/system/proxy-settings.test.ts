import { describe, expect, it } from 'vitest'
import { fromEnvironment, fromGsettings, fromRegistry, fromScutil, proxyFor } from './proxy-settings'

const gsettings = (mode: string) => `org.gnome.system.proxy autoconfig-url ''
org.gnome.system.proxy ignore-hosts ['localhost', '10.0.0.0/8', '*.inside.example']
org.gnome.system.proxy mode '${mode}'
org.gnome.system.proxy.http enabled false
org.gnome.system.proxy.http host 'web.example'
org.gnome.system.proxy.http port 8080
org.gnome.system.proxy.https host ''
org.gnome.system.proxy.https port 0
org.gnome.system.proxy.socks host 'socks.example'
org.gnome.system.proxy.socks port 1080
`

const SCUTIL = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.inside.example
    1 : 169.254/16
  }
  ExcludeSimpleHostnames : 1
  FTPPassive : 1
  HTTPEnable : 0
  HTTPPort : 1
  HTTPProxy : off.example
  HTTPSEnable : 1
  HTTPSPort : 8443
  HTTPSProxy : 127.0.0.1
}
`

const registry = (server: string, enabled = 1) => `\r
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings\r
    User Agent    REG_SZ    Mozilla/4.0 (compatible)\r
    ProxyEnable    REG_DWORD    0x${enabled}\r
    ProxyServer    REG_SZ    ${server}\r
    ProxyOverride    REG_SZ    192.168.*;*.inside.example;<local>\r
\r
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings\\Zones\r
`

describe('the proxy for an address', () => {
  it.each([
    [{ http_proxy: 'http://ann:secret@web.example:3128/' }, 'http://site.example', 'PROXY web.example:3128'],
    [{ http_proxy: 'http://web.example:3128' }, 'https://site.example', 'DIRECT'],
    [{ HTTPS_PROXY: 'web.example' }, 'https://site.example', 'PROXY web.example:80'],
    [{ all_proxy: 'socks5h://web.example' }, 'https://site.example', 'SOCKS web.example:1080'],
    [{ https_proxy: 'web.example:1', no_proxy: 'a.example, .b.example' }, 'https://x.b.example', 'DIRECT'],
    [{ https_proxy: 'web.example:1', no_proxy: 'a.example' }, 'https://xa.example', 'PROXY web.example:1'],
    [{ https_proxy: 'web.example:1', no_proxy: '*' }, 'https://site.example', 'DIRECT'],
    [{ https_proxy: 'web.example:1', no_proxy: 'site.example:443' }, 'https://site.example', 'DIRECT'],
    [{ https_proxy: 'web.example:1', no_proxy: '10.0.0.0/8' }, 'https://10.9.8.7', 'DIRECT'],
    [{ https_proxy: 'web.example:1' }, 'https://127.0.0.1:9000', 'DIRECT'],
    [{ https_proxy: 'web.example:1' }, 'https://[::1]:9000', 'DIRECT'],
  ])('in the environment %j for %s: %s', (environment, url, expected) => {
    expect(proxyFor(url, fromEnvironment(environment) ?? { exceptions: [] })).toBe(expected)
  })

  it.each([
    ['gsettings', fromGsettings(gsettings('manual')), 'http://site.example', 'PROXY web.example:8080'],
    ['gsettings', fromGsettings(gsettings('manual')), 'https://site.example', 'SOCKS socks.example:1080'],
    ['gsettings', fromGsettings(gsettings('manual')), 'http://a.inside.example', 'DIRECT'],
    ['gsettings, switched off', fromGsettings(gsettings('none')), 'http://site.example', 'DIRECT'],
    ['scutil', fromScutil(SCUTIL), 'https://site.example', 'PROXY 127.0.0.1:8443'],
    ['scutil', fromScutil(SCUTIL), 'http://site.example', 'DIRECT'],
    ['scutil', fromScutil(SCUTIL), 'https://169.254.7.7', 'DIRECT'],
    ['scutil', fromScutil(SCUTIL), 'https://printer', 'DIRECT'],
    ['registry', fromRegistry(registry('web.example:80')), 'https://site.example', 'PROXY web.example:80'],
    ['registry', fromRegistry(registry('web.example:80')), 'https://192.168.1.1', 'DIRECT'],
    ['registry, switched off', fromRegistry(registry('web.example:80', 0)), 'http://site.example', 'DIRECT'],
    [
      'registry, by kind',
      fromRegistry(registry('http=a.example:1;https=b.example:2;socks=c.example:3')),
      'https://site.example',
      'PROXY b.example:2',
    ],
    [
      'registry, by kind',
      fromRegistry(registry('http=a.example:1;socks=c.example:3')),
      'https://site.example',
      'SOCKS c.example:3',
    ],
  ])('in the settings of %s %j for %s: %s', (_system, settings, url, expected) => {
    expect(proxyFor(url, settings)).toBe(expected)
  })

  it('is left to the system when the environment names none', () => {
    expect(fromEnvironment({ no_proxy: 'a.example', http_proxy: '' })).toBeUndefined()
  })
})
