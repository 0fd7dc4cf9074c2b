// Checks who imports whom in the app: a file knows its own floor and those below, and nobody knows himself by a circle.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'

const services = ['cloud', 'media', 'storage', 'diagnostics']
const floors = [
  ['app'],
  ['features'],
  ['widgets', 'map_sdk'],
  ['domain'],
  services,
  ['models', 'platform', 'kernel', 'theme', 'utils'],
]

const floorOf = ([folder]) => floors.findIndex(folders => folders.includes(folder))

/** The only file of a feature that others may import. The routes are private if there is a file of doors. */
function publicFileOf(feature) {
  const [doors, routes] = ['doors', 'routes'].map(kind => `features/${feature}/${feature}_${kind}`)
  return existsSync(`src/${doors}.ts`) ? doors : routes
}

/** What is wrong with an import, as a sentence; nothing when it is fine. */
function faultOf(file, target) {
  const [from, to] = [file.split('/'), target.split('/')]
  if (from.length === 1 || from[0] === 'testing') return undefined
  if (to[0] === 'testing') return /\.test\.tsx?$/.test(file) ? undefined : 'that is for tests alone'
  if (floorOf(from) === -1) return `“${from[0]}” has no floor yet; give it one in scripts/check_imports.mjs`
  if (floorOf(to) < floorOf(from)) return `“${from[0]}” lies below “${to[0]}” and doesn’t know it`
  const isOtherFeature = from[0] === 'features' && to[0] === 'features' && from[1] !== to[1]
  if (isOtherFeature && target !== publicFileOf(to[1])) {
    return `other features may only import “${publicFileOf(to[1])}”; what several need belongs to “domain” or “widgets”`
  }
  if (from[0] === 'map_sdk' && ['domain', ...services].includes(to[0])) return 'the maps know nothing of this app'
  return undefined
}

const statement = /^(?:import|export)\b(?:([^'"();]*?)\bfrom)?\s*'(\.[^']+)'|\bimport\(\s*'(\.[^']+)'/gm
const onlyTypes = /^\s*(type\b|\{(\s*type\s[^,}]+,?)+\s*\})/

function importsOf(file) {
  const text = readFileSync(join('src', file), 'utf8')
  return [...text.matchAll(statement)].map(({ 0: whole, 1: names = '', 2: path, 3: laterPath, index }) => ({
    line: text.slice(0, index + whole.length).split('\n').length,
    target: join(dirname(file), path ?? laterPath),
    // A page's code that loads later may import the route that loads it, and types vanish in the build.
    isBinding: path !== undefined && !onlyTypes.test(names),
  }))
}

const files = readdirSync('src', { recursive: true }).filter(file => /\.tsx?$/.test(file))
const faults = []
const bound = new Map()
for (const file of files) {
  const imports = importsOf(file)
  for (const { line, target } of imports) {
    const fault = faultOf(file, target)
    if (fault) faults.push(`src/${file}:${line} imports ${target}: ${fault}.`)
  }
  const paths = imports.filter(({ isBinding }) => isBinding).flatMap(({ target }) => [`${target}.ts`, `${target}.tsx`])
  bound.set(
    file,
    paths.filter(path => files.includes(path)),
  )
}

const visited = new Set()
function findCircles(file, trail) {
  const start = trail.indexOf(file)
  if (start >= 0) faults.push(`src/${[...trail.slice(start), file].join(' → ')}: these import each other in a circle.`)
  if (visited.has(file)) return
  visited.add(file)
  for (const next of bound.get(file)) findCircles(next, [...trail, file])
}
for (const file of files) findCircles(file, [])

if (faults.length > 0) {
  console.error(faults.join('\n'))
  process.exit(1)
}
