import { addProtocol } from 'maplibre-gl'
import fileUrl from './world.tiles?url&no-inline'

let tiles: Promise<ReadonlyMap<number, Uint8Array>> | undefined

/** Lets maps read the small world that comes with the app: `world://{z}/{x}/{y}`. */
export function offerWorldTiles(): void {
  addProtocol('world', async ({ url }) => {
    tiles ??= readFile().catch((error: unknown) => {
      tiles = undefined
      throw error
    })
    const [z = 0, x = 0, y = 0] = url.slice('world://'.length).split('/').map(Number)
    // The middle of an ocean has no tile.
    return { data: (await tiles).get(z * 1e6 + x * 1e3 + y)?.slice().buffer ?? new ArrayBuffer(0) }
  })
}

/** A table of key and length for each tile, then the tiles, all packed. `scripts/make_world.ts` writes it. */
async function readFile(): Promise<ReadonlyMap<number, Uint8Array>> {
  const answer = await fetch(fileUrl)
  if (!answer.ok) throw new Error(`The world on board: ${answer.status}`)
  const file = await unpack(answer)
  const count = new Uint32Array(file, 0, 1)[0] ?? 0
  const table = new Uint32Array(file, 4, count * 2)
  const found = new Map<number, Uint8Array>()
  let start = 4 + count * 8
  for (let index = 0; index < table.length; index += 2) {
    const length = table[index + 1] ?? 0
    found.set(table[index] ?? 0, new Uint8Array(file, start, length))
    start += length
  }
  return found
}

/** iPhones can't do it by themselves before iOS 16.4. */
async function unpack(packed: Response): Promise<ArrayBuffer> {
  if ('DecompressionStream' in globalThis && packed.body) {
    return new Response(packed.body.pipeThrough(new DecompressionStream('gzip'))).arrayBuffer()
  }
  const { gunzipSync } = await import('fflate')
  return gunzipSync(new Uint8Array(await packed.arrayBuffer())).slice().buffer
}
