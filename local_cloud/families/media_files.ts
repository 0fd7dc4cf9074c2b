import { readFile } from 'node:fs/promises'
import { bearerOf, type Call, type Family, ok, Refusal, type Reply } from '../family'
import { picturesFolder } from '../pictures/manifest'
import { withoutBar } from '../pictures/without_bar'
import type { Scene } from '../world/scenes'

export const host = 'media'

/** Serves photos and videos. Requests need a media token or a signed link. */
export default {
  'GET /media/:device/:scene/:variant/:file': async call => {
    checkAccess(call)
    const { scene: name, variant: requestedVariant = '', file = '' } = call.values
    const [variant = '', barSuffix] = requestedVariant.split(/(-without-bar)$/)
    const scene = call.cloud.world.scenes.find(each => each.name === name)
    const stored = scene && fileOf(scene, variant, file)
    if (!stored) throw new Refusal(404, 'NotFound')
    const type = stored.endsWith('.jpg') ? 'image/jpeg' : `video/${stored.split('.').at(-1)}`
    const bytes = await readFile(new URL(stored, picturesFolder))
    return requestedRange(barSuffix ? withoutBar(bytes) : bytes, type, call.headers.range)
  },
} satisfies Family

function checkAccess(call: Call): void {
  const { cloud, path, query } = call
  if (!query.has('Signature')) return void cloud.sessions.holderOf(bearerOf(call), 'media')
  if (!cloud.sessions.isSigned(path, query)) throw new Refusal(403, 'LinkExpired')
}

function fileOf({ pictures }: Scene, variant: string, file: string): string | undefined {
  const zone = Number(/_(\d)\./.exec(file)?.[1])
  const [first] = pictures
  if (first?.kind === 'video' && zone > 1) return first.later[zone - 2]
  const picture = pictures[zone - 1]
  if (file.endsWith('.avi')) return picture?.file.replace('.webm', '.avi')
  if (variant === 'thumbnail') return picture?.thumb
  if (variant === 'colorized') return picture?.kind === 'photo' ? picture.colorized : undefined
  return picture?.kind === 'video' && file.endsWith('.jpg') ? picture.poster : picture?.file
}

/** Returns the requested range of a file, because players load videos in pieces. Without a range, returns all of it. */
function requestedRange(bytes: Buffer, type: string, range: string | undefined): Reply {
  const headers = { 'Content-Type': type, 'Accept-Ranges': 'bytes' }
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (first === '' && last === '') return { ...ok(bytes), headers }
  const start = first === '' ? Math.max(0, bytes.length - Number(last)) : Number(first)
  const end = first === '' || last === '' ? bytes.length - 1 : Math.min(Number(last), bytes.length - 1)
  if (start > end) return { status: 416, headers: { 'Content-Range': `bytes */${bytes.length}` } }
  return {
    status: 206,
    body: bytes.subarray(start, end + 1),
    headers: { ...headers, 'Content-Range': `bytes ${start}-${end}/${bytes.length}` },
  }
}
