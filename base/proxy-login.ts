// A proxy that wants a login gets it in its host name, as "user:password@host".

/** A password may itself hold "@" and ":". */
const LOGIN = /^((?:[a-z\d]+:\/\/)?[^:@]*:)(.*)(@[^@]*)$/is

/** Returns a host name without a password as it is. */
export function replaceProxyPassword(hostname: string, replace: (password: string) => string): string {
  const [, before, password, after] = LOGIN.exec(hostname) ?? []
  return password ? before + replace(password) + after : hostname
}

export const maskProxyPassword = (hostname: string): string => replaceProxyPassword(hostname, () => '***')
