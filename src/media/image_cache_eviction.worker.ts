/// <reference lib="webworker" />
import sqlite3InitModule, { type Database } from '@sqlite.org/sqlite-wasm'
import { nameInFolder } from '../storage/folder_names'
import { maxCachedPictures, maxPictureAgeMs } from './picture_cache_limits'

type PictureUses = readonly (readonly [key: string, at: number])[]

export interface ImageCacheEvictionMessage {
  /** The name of the user's folder. It's the same in all messages to one worker. */
  readonly folder: string
  readonly used: PictureUses
}

export interface ImageCacheEvictionResponse {
  readonly evicted?: readonly string[]
  readonly error?: string
}

let opening: Promise<Database> | undefined

/** Resolves when no other window uses the database, because only one at a time can open it. */
function whenOthersAreClosed(folder: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const keep = () => {
      resolve()
      return new Promise<never>(() => {})
    }
    navigator.locks.request(nameInFolder(folder, 'picture_uses'), keep).catch(reject)
  })
}

async function open(folder: string): Promise<Database> {
  await whenOthersAreClosed(folder)
  const sqlite = await sqlite3InitModule()
  const pool = await sqlite.installOpfsSAHPoolVfs({ directory: nameInFolder(folder, 'picture_uses') })
  const db = new pool.OpfsSAHPoolDb('/ledger.db')
  db.exec('CREATE TABLE IF NOT EXISTS pictures (key TEXT PRIMARY KEY, used_at INTEGER NOT NULL) WITHOUT ROWID')
  db.exec('CREATE INDEX IF NOT EXISTS by_use ON pictures (used_at)')
  await matchRecordsToCache(db, folder)
  return db
}

/**
 * Adds a record for each cached image that has none, for example because a window was closed before it wrote the
 * record. Without a record, an old image would stay in the cache.
 */
async function matchRecordsToCache(db: Database, folder: string): Promise<void> {
  const requests = await (await caches.open(nameInFolder(folder, 'pictures'))).keys()
  const cached = new Set(requests.map(({ url }) => url))
  const recorded = new Set(db.selectValues('SELECT key FROM pictures').map(String))
  const now = Date.now()
  db.transaction(() => {
    for (const key of cached)
      if (!recorded.has(key)) db.exec('INSERT INTO pictures VALUES (?, ?)', { bind: [key, now] })
    for (const key of recorded) if (!cached.has(key)) db.exec('DELETE FROM pictures WHERE key = ?', { bind: [key] })
  })
}

function recordUses(db: Database, pictures: PictureUses): string[] {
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

async function handle({ folder, used }: ImageCacheEvictionMessage): Promise<ImageCacheEvictionResponse> {
  try {
    opening ??= open(folder)
    return { evicted: recordUses(await opening, used) }
  } catch (error) {
    return { error: String(error) }
  }
}

self.addEventListener('message', async ({ data }: MessageEvent<ImageCacheEvictionMessage>) => {
  self.postMessage(await handle(data))
})
