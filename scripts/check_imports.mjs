// Checks the imports between the app's layers and features: a file imports only from its own layer or a lower one,
// other features only through their public API, and there are no import cycles.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'

const services = ['cloud', 'media', 'storage', 'diagnostics']
const layers = [
  ['app'],
  ['features'],
  ['widgets', 'map_sdk'],
  ['domain'],
  services,
  ['models', 'platform', 'kernel', 'theme', 'utils'],
]

const layerOf = ([folder]) => layers.findIndex(folders => folders.includes(folder))

/** Returns the only file of a feature that other features may import: `_api` or, if there is none, `_routes`. */
function publicFileOf(feature) {
  const [api, routes] = ['api', 'routes'].map(kind => `features/${feature}/${feature}_${kind}`)
  return existsSync(`src/${api}.ts`) ? api : routes
}

/** Describes what is wrong with an import. Undefined if it is allowed. */
function problemOf(file, target) {
  const [from, to] = [file.split('/'), target.split('/')]
  if (from.length === 1 || from[0] === 'testing') return undefined
  if (to[0] === 'testing') return /\.test\.tsx?$/.test(file) ? undefined : 'only tests may use it'
  if (layerOf(from) === -1) return `“${from[0]}” has no layer yet; add it to one in scripts/check_imports.mjs`
  if (layerOf(to) < layerOf(from)) return `“${from[0]}” is a lower layer than “${to[0]}” and may not import from it`
  const isOtherFeature = from[0] === 'features' && to[0] === 'features' && from[1] !== to[1]
  if (isOtherFeature && target !== publicFileOf(to[1])) {
    return `other features may only import “${publicFileOf(to[1])}”; code that several features need belongs in “domain” or “widgets”`
  }
  if (from[0] === 'map_sdk' && ['domain', ...services].includes(to[0])) return '“map_sdk” must not depend on this app'
  return undefined
}

const statement = /^(?:import|export)\b(?:([^'"();]*?)\bfrom)?\s*'(\.[^']+)'|\bimport\(\s*'(\.[^']+)'/gm
const onlyTypes = /^\s*(type\b|\{(\s*type\s[^,}]+,?)+\s*\})/

function importsOf(file) {
  const text = readFileSync(join('src', file), 'utf8')
  return [...text.matchAll(statement)].map(({ 0: whole, 1: names = '', 2: path, 3: laterPath, index }) => ({
    line: text.slice(0, index + whole.length).split('\n').length,
    target: join(dirname(file), path ?? laterPath),
    // Dynamic and type-only imports don't count for cycles: a page may import the route that loads it, and types vanish
    // in the build.
    isStatic: path !== undefined && !onlyTypes.test(names),
  }))
}

const files = readdirSync('src', { recursive: true }).filter(file => /\.tsx?$/.test(file))
const problems = []
const staticImports = new Map()
for (const file of files) {
  const imports = importsOf(file)
  for (const { line, target } of imports) {
    const problem = problemOf(file, target)
    if (problem) problems.push(`src/${file}:${line} imports ${target}: ${problem}.`)
  }
  const paths = imports.filter(({ isStatic }) => isStatic).flatMap(({ target }) => [`${target}.ts`, `${target}.tsx`])
  staticImports.set(
    file,
    paths.filter(path => files.includes(path)),
  )
}

const visited = new Set()
function findCycles(file, trail) {
  const start = trail.indexOf(file)
  if (start >= 0) problems.push(`src/${[...trail.slice(start), file].join(' → ')}: import cycle.`)
  if (visited.has(file)) return
  visited.add(file)
  for (const next of staticImports.get(file)) findCycles(next, [...trail, file])
}
for (const file of files) findCycles(file, [])

if (problems.length > 0) {
  console.error(problems.join('\n'))
  process.exit(1)
}
