/// <reference lib="webworker" />
import sqlite3InitModule, { type Database } from '@sqlite.org/sqlite-wasm'
import { maxCachedPictures, maxPictureAgeMs, pictureCacheName, pictureLedgerLockName } from './picture_cache_limits'

export type ImageCacheEvictionMessage =
  | { readonly kind: 'used'; readonly pictures: readonly (readonly [key: string, at: number])[] }
  | { readonly kind: 'clear' }

export interface ImageCacheEvictionResponse {
  readonly evicted?: readonly string[]
  readonly isCleared?: boolean
  readonly error?: string
}

let opening: Promise<Database> | undefined

/** Resolves when no other window uses the database, because only one at a time can open it. */
function whenOthersAreClosed(): Promise<void> {
  return new Promise((resolve, reject) => {
    const keep = () => {
      resolve()
      return new Promise<never>(() => {})
    }
    navigator.locks.request(pictureLedgerLockName, keep).catch(reject)
  })
}

async function open(): Promise<Database> {
  await whenOthersAreClosed()
  const sqlite = await sqlite3InitModule()
  const pool = await sqlite.installOpfsSAHPoolVfs({ directory: '.picture-ledger' })
  const db = new pool.OpfsSAHPoolDb('/ledger.db')
  // Erase deleted URLs at once. Otherwise they would stay in the file until they are overwritten.
  db.exec('PRAGMA secure_delete = ON')
  db.exec('CREATE TABLE IF NOT EXISTS pictures (key TEXT PRIMARY KEY, used_at INTEGER NOT NULL) WITHOUT ROWID')
  db.exec('CREATE INDEX IF NOT EXISTS by_use ON pictures (used_at)')
  await matchRecordsToCache(db)
  return db
}

/**
 * Adds a record for each cached image that has none, for example because a window was closed before it wrote the
 * record. Without a record, an old image would stay in the cache.
 */
async function matchRecordsToCache(db: Database): Promise<void> {
  const requests = await (await caches.open(pictureCacheName)).keys()
  const cached = new Set(requests.map(({ url }) => url))
  const recorded = new Set(db.selectValues('SELECT key FROM pictures').map(String))
  const now = Date.now()
  db.transaction(() => {
    for (const key of cached)
      if (!recorded.has(key)) db.exec('INSERT INTO pictures VALUES (?, ?)', { bind: [key, now] })
    for (const key of recorded) if (!cached.has(key)) db.exec('DELETE FROM pictures WHERE key = ?', { bind: [key] })
  })
}

function recordUses(db: Database, pictures: readonly (readonly [string, number])[]): string[] {
  db.transaction(() => {
    const write = db.prepare('INSERT OR REPLACE INTO pictures (key, used_at) VALUES (?, ?)')
    // Store complete URLs, like the cache does. The images of the demo mode have relative URLs.
    for (const [key, at] of pictures) write.bind([new URL(key, self.location.origin).href, at]).stepReset()
    write.finalize()
  })
  const old = `used_at < ? OR key NOT IN (SELECT key FROM pictures ORDER BY used_at DESC LIMIT ${maxCachedPictures})`
  const evicted = db.selectValues(`SELECT key FROM pictures WHERE ${old}`, [Date.now() - maxPictureAgeMs])
  if (evicted.length > 0) db.exec(`DELETE FROM pictures WHERE ${old}`, { bind: [Date.now() - maxPictureAgeMs] })
  return evicted.map(String)
}

async function handle(message: ImageCacheEvictionMessage): Promise<ImageCacheEvictionResponse> {
  try {
    opening ??= open()
    const db = await opening
    if (message.kind === 'used') return { evicted: recordUses(db, message.pictures) }
    db.exec('DELETE FROM pictures')
    return { isCleared: true }
  } catch (error) {
    return { error: String(error) }
  }
}

self.addEventListener('message', async ({ data }: MessageEvent<ImageCacheEvictionMessage>) => {
  self.postMessage(await handle(data))
})
