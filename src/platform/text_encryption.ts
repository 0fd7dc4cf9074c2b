const encryptedPrefix = 'sealed:'

export const isEncryptedText = (text: string | undefined): boolean => text?.startsWith(encryptedPrefix) === true

/** Derives an encryption key from secret bytes. The key can't be exported. */
export async function deriveEncryptionKey(secret: BufferSource): Promise<CryptoKey> {
  const base = await crypto.subtle.importKey('raw', secret, 'HKDF', false, ['deriveKey'])
  const info = new TextEncoder().encode('session')
  const from = { name: 'HKDF', hash: 'SHA-256', salt: new Uint8Array(), info }
  return crypto.subtle.deriveKey(from, base, { name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
}

export async function encryptText(text: string, key: CryptoKey): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text))
  return `${encryptedPrefix}${encodeBase64(iv)}.${encodeBase64(new Uint8Array(data))}`
}

/** Decrypts a text. Resolves to undefined if the key is wrong. */
export async function decryptText(encrypted: string, key: CryptoKey): Promise<string | undefined> {
  const [iv = '', data = ''] = encrypted.slice(encryptedPrefix.length).split('.')
  try {
    const plain = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: decodeBase64ToBytes(iv) },
      key,
      decodeBase64ToBytes(data),
    )
    return new TextDecoder().decode(plain)
  } catch {
    return undefined
  }
}

export const encodeBase64 = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
export const decodeBase64ToBytes = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), at => at.charCodeAt(0))
