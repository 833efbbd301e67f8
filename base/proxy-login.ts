// The login for a proxy is part of its host name, as in "user:password@host".

/** The password itself can contain "@" and ":". */
const LOGIN = /^((?:[a-z\d]+:\/\/)?[^:@]*:)(.*)(@[^@]*)$/is

/** Returns a host name without a password as it is. */
export function replaceProxyPassword(hostname: string, replace: (password: string) => string): string {
  const [, before, password, after] = LOGIN.exec(hostname) ?? []
  return password ? before + replace(password) + after : hostname
}

export const maskProxyPassword = (hostname: string): string => replaceProxyPassword(hostname, () => '***')
