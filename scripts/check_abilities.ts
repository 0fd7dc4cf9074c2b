// Checks that the built app, with all packages in it, uses nothing that the oldest browsers lack and nobody brings.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { CompatData, CompatStatement, Identifier, SupportStatement } from '@mdn/browser-compat-data/types'
import { broughtAbilities, oldestBrowsers } from './older_phones.ts'

/** Where these are used, the code asks first whether they are there, or goes on without. */
const unneeded = ['CompressionStream', 'CSS.registerProperty', 'DecompressionStream', 'OffscreenCanvas', 'VideoFrame']
/** As those do that write videos. */
const ofVideos = /^(Encoded)?(Audio|Video)(Data|Decoder|Encoder|Chunk)\b/

const table = fileURLToPath(import.meta.resolve('@mdn/browser-compat-data'))
const compat = JSON.parse(readFileSync(table, 'utf8')) as CompatData

const oldest = oldestBrowsers.map(text => {
  const [, name, version] = text.match(/^(\D+)(.+)$/) ?? []
  return { name: name as 'chrome' | 'safari', version: Number(version) }
})

/** Since when a browser has it as it should be. */
function versionOf(support: SupportStatement | undefined): number {
  const versions = [support ?? []].flat().map(({ version_added: since, flags, prefix, partial_implementation }) => {
    const isWhole = since && since !== 'preview' && !flags && !prefix && !partial_implementation
    return isWhole ? Number.parseFloat(since.replace('≤', '')) : Infinity
  })
  return Math.min(...versions)
}

const isMissing = (about: CompatStatement | undefined): boolean =>
  about !== undefined && oldest.some(({ name, version }) => versionOf(about.support[name]) > version)

/** As they stand in code: `Name`, `Name.member`, or `.method` of a list or a text. */
const missing = new Map<string, string>()

function add(owner: string, about: Identifier): void {
  if (isMissing(about.__compat)) missing.set(owner, owner)
  for (const [key, member] of Object.entries(about as Record<string, Identifier>)) {
    if (key === '__compat' || !isMissing(member.__compat)) continue
    const name = key.replace(/_static$/, '')
    if (name !== key) missing.set(`${owner}.${name}`, `${owner}.${name}`)
    // Those of others, such as `drop`, are also names of methods of our own.
    else if (owner === 'Array' || owner === 'String') missing.set(`.${name}`, `${owner}.prototype.${name}`)
  }
}
for (const part of [compat.api, compat.javascript.builtins as Identifier]) {
  for (const [owner, about] of Object.entries(part as Record<string, Identifier>)) add(owner, about)
}
// The dates come in a package of their own.
for (const name of missing.keys()) if (name.startsWith('Temporal')) missing.delete(name)
const known = new Set([...broughtAbilities, ...unneeded])

/** The build gives short names to the app's own classes. */
const uses = /(?<![\w$.])new ([A-Z]\w{3,})\b|(?<![\w$.])([A-Z]\w+\.\w+)\b|(?<=[\w$)\]])(\.\w+)(?=\()/g
const others =
  /\.(?:values|keys|entries)\(\)\.(?:map|filter|take|drop|toArray|some|every|find|forEach|reduce)\(|\(\?<[=!]/g

/** Texts are made into expressions only after a trial, as the reader of Markdown does. */
const triesLookingBack = /RegExp\(.\(\?<=1\)\(\?<!1\)/

const folder = join(process.argv[2] ?? 'dist', 'assets')
const faults = new Set<string>()
for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.js'))) {
  const code = readFileSync(join(folder, file), 'utf8')
  for (const [, made, member, method] of code.matchAll(uses)) {
    const name = missing.get(made ?? member ?? method ?? '')
    if (name && !known.has(name) && !ofVideos.test(name)) faults.add(`${file}: ${name}`)
  }
  for (const [text] of code.matchAll(others)) {
    if (!(text.startsWith('(?<') && triesLookingBack.test(code))) faults.add(`${file}: ${text}`)
  }
}
if (faults.size > 0) {
  console.error(`${[...faults].join('\n')}\n${oldestBrowsers.join(' and ')} lack this. See scripts/older_phones.ts.`)
  process.exit(1)
}
