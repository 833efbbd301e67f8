// An address can contain a login: `https://user:password@host/`.

export interface AddressWithLogin {
  url: string
  username: string
  password: string
}

const LOGIN = /^(\s*[a-z][a-z\d+.-]*:\/\/)([^/:]*)(?::([^/]*))?@/i

/** Removes the login from the address. It fills in the user name and the password where these are empty. */
export function moveLoginOutOfAddress<T extends AddressWithLogin>(account: T): T {
  const [login, scheme = '', username = '', password = ''] = LOGIN.exec(account.url) ?? []
  if (!login) return account
  return {
    ...account,
    url: scheme + account.url.slice(login.length),
    username: account.username || decode(username),
    password: account.password || decode(password),
  }
}

/** Returns the text as it is when it can't be decoded, because people also type a bare "%". */
function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
