// Creates the HTTP authentication that the server asks for: Basic in UTF-8, or Digest.
import { createHash, randomBytes } from 'node:crypto'

const DIGEST_HASHES: Record<string, string> = { MD5: 'md5', 'SHA-256': 'sha256', 'SHA-512-256': 'sha512-256' }

interface DigestChallenge {
  hash: string
  parameters: Record<string, string | undefined>
}

export class Authorization {
  /** Undefined until the server asks for a login. A server that uses Digest must never get the password itself. */
  #scheme: 'basic' | DigestChallenge | undefined
  #nonceCount = 0

  constructor(
    private readonly username: string,
    private readonly password: string,
  ) {}

  headers(method: string, uri: string): Record<string, string> {
    if (!this.#scheme) return {}
    if (this.#scheme !== 'basic') return { authorization: this.#digest(this.#scheme, method, uri) }
    return { authorization: `Basic ${Buffer.from(`${this.username}:${this.password}`).toString('base64')}` }
  }

  /** Takes the `WWW-Authenticate` header of a 401. Returns whether sending the request again can help. */
  accept(header: string): boolean {
    const digest = findDigestChallenge(header)
    if (digest) {
      this.#scheme = digest
      this.#nonceCount = 0
      return true
    }
    if (this.#scheme || !/(^|,)\s*basic\b/i.test(header)) return false
    this.#scheme = 'basic'
    return true
  }

  #digest({ hash, parameters }: DigestChallenge, method: string, uri: string): string {
    const { realm = '', nonce = '', opaque, algorithm, qop } = parameters
    const digest = (...parts: string[]) => createHash(hash).update(parts.join(':')).digest('hex')
    const nc = (++this.#nonceCount).toString(16).padStart(8, '0')
    const cnonce = randomBytes(8).toString('hex')
    const account = digest(this.username, realm, this.password)
    const secret = /-sess$/i.test(algorithm ?? '') ? digest(account, nonce, cnonce) : account
    const response = digest(secret, nonce, ...(qop ? [nc, cnonce, 'auth'] : []), digest(method, uri))

    const quoted = { username: this.username, realm, nonce, uri, response, opaque, cnonce: qop && cnonce }
    const fields = Object.entries(quoted).flatMap(([name, value]) =>
      value === undefined ? [] : `${name}="${value.replace(/["\\]/g, '\\$&')}"`,
    )
    if (algorithm) fields.push(`algorithm=${algorithm}`)
    if (qop) fields.push('qop=auth', `nc=${nc}`)
    return Buffer.from(`Digest ${fields.join(', ')}`).toString('latin1') // Headers carry bytes, not characters.
  }
}

/** A word without "=" begins a challenge; the pairs after it are its parameters. */
const CHALLENGE_TOKEN = /([\w-]+)(?:\s*=\s*(?:"((?:[^"\\]|\\.)*)"|([^\s,]*)))?/g

function findDigestChallenge(header: string): DigestChallenge | undefined {
  const challenges: DigestChallenge['parameters'][] = []
  let current: DigestChallenge['parameters'] = {}
  const text = Buffer.from(header, 'latin1').toString()
  for (const [, word = '', quoted, bare] of text.matchAll(CHALLENGE_TOKEN)) {
    const value = quoted?.replace(/\\(.)/g, '$1') ?? bare
    if (value !== undefined) {
      current[word.toLowerCase()] = value
      continue
    }
    current = {}
    if (word.toLowerCase() === 'digest') challenges.push(current)
  }
  for (const parameters of challenges) {
    const hash = DIGEST_HASHES[(parameters.algorithm ?? 'MD5').toUpperCase().replace(/-SESS$/, '')]
    if (hash) return { hash, parameters }
  }
  return undefined
}
