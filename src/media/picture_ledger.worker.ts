/// <reference lib="webworker" />
import sqlite3InitModule, { type Database } from '@sqlite.org/sqlite-wasm'

export type LedgerMessage =
  | { readonly kind: 'used'; readonly pictures: readonly (readonly [key: string, at: number])[] }
  | { readonly kind: 'clear' }

export interface LedgerAnswer {
  readonly evicted?: readonly string[]
  readonly error?: string
}

const mostPictures = 5000
const keepMs = 7 * 24 * 60 * 60_000

let opening: Promise<Database> | undefined

async function open(): Promise<Database> {
  const sqlite = await sqlite3InitModule()
  const pool = await sqlite.installOpfsSAHPoolVfs({ directory: '.picture-ledger' })
  const db = new pool.OpfsSAHPoolDb('/ledger.db')
  db.exec('CREATE TABLE IF NOT EXISTS pictures (key TEXT PRIMARY KEY, used_at INTEGER NOT NULL) WITHOUT ROWID')
  db.exec('CREATE INDEX IF NOT EXISTS by_use ON pictures (used_at)')
  return db
}

function note(db: Database, pictures: readonly (readonly [string, number])[]): string[] {
  db.transaction(() => {
    const write = db.prepare('INSERT OR REPLACE INTO pictures (key, used_at) VALUES (?, ?)')
    for (const [key, at] of pictures) write.bind([key, at]).stepReset()
    write.finalize()
  })
  const old = `used_at < ? OR key NOT IN (SELECT key FROM pictures ORDER BY used_at DESC LIMIT ${mostPictures})`
  const evicted = db.selectValues(`SELECT key FROM pictures WHERE ${old}`, [Date.now() - keepMs])
  if (evicted.length > 0) db.exec(`DELETE FROM pictures WHERE ${old}`, { bind: [Date.now() - keepMs] })
  return evicted.map(String)
}

async function handle(message: LedgerMessage): Promise<LedgerAnswer> {
  try {
    opening ??= open()
    const db = await opening
    if (message.kind === 'used') return { evicted: note(db, message.pictures) }
    db.exec('DELETE FROM pictures')
    return {}
  } catch (error) {
    return { error: String(error) }
  }
}

self.addEventListener('message', async ({ data }: MessageEvent<LedgerMessage>) => {
  self.postMessage(await handle(data))
})
