import { addProtocol } from 'maplibre-gl'
import fileUrl from './world.tiles?url&no-inline'

let tiles: Promise<ReadonlyMap<number, Uint8Array>> | undefined

/** Registers the protocol for the tiles of the built-in world map: `world://{z}/{x}/{y}`. */
export function registerWorldMapTileProtocol(): void {
  addProtocol('world', async ({ url }) => {
    tiles ??= readFile().catch((error: unknown) => {
      tiles = undefined
      throw error
    })
    const [z = 0, x = 0, y = 0] = url.slice('world://'.length).split('/').map(Number)
    // If the file has no tile for this place, for example in the middle of an ocean, returns an empty tile.
    return { data: (await tiles).get(z * 1e6 + x * 1e3 + y)?.slice().buffer ?? new ArrayBuffer(0) }
  })
}

/**
 * Loads all tiles. The compressed file has a table with the key and length of each tile, then the tiles. It is
 * written by `scripts/world/make_world.ts`.
 */
async function readFile(): Promise<ReadonlyMap<number, Uint8Array>> {
  const response = await fetch(fileUrl)
  if (!response.ok) throw new Error(`Built-in world map: ${response.status}`)
  const file = await decompress(response)
  const count = new Uint32Array(file, 0, 1)[0] ?? 0
  const table = new Uint32Array(file, 4, count * 2)
  const tilesByKey = new Map<number, Uint8Array>()
  let start = 4 + count * 8
  for (let index = 0; index < table.length; index += 2) {
    const length = table[index + 1] ?? 0
    tilesByKey.set(table[index] ?? 0, new Uint8Array(file, start, length))
    start += length
  }
  return tilesByKey
}

/** Decompresses the file. Loads a library for this on iPhones before iOS 16.4, which have no `DecompressionStream`. */
async function decompress(compressed: Response): Promise<ArrayBuffer> {
  if ('DecompressionStream' in globalThis && compressed.body) {
    return new Response(compressed.body.pipeThrough(new DecompressionStream('gzip'))).arrayBuffer()
  }
  const { gunzipSync } = await import('fflate')
  return gunzipSync(new Uint8Array(await compressed.arrayBuffer())).slice().buffer
}
