// Finds import cycles in the app. A page's code that loads later may import the route that loads it, and types vanish
// in the build: neither makes a cycle, which is why the linter's own rule doesn't serve.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'

const staticImport = /^(?:import|export)\s+(?!type\b)(?:[^'"]*?\sfrom\s+)?['"](\.[^'"]+)['"]/gm
const onlyTypes = /^(?:import|export)\s+\{\s*(?:type\s+\w+(?:\s+as\s+\w+)?,?\s*)+\}\s+from/

function importsOf(file) {
  const found = []
  for (const [statement, path] of readFileSync(file, 'utf8').matchAll(staticImport)) {
    if (onlyTypes.test(statement)) continue
    const target = join(dirname(file), path)
    const resolved = [target, `${target}.ts`, `${target}.tsx`].find(each => /\.tsx?$/.test(each) && existsSync(each))
    if (resolved) found.push(resolved)
  }
  return found
}

const files = readdirSync('src', { recursive: true })
  .filter(file => /\.tsx?$/.test(file))
  .map(file => join('src', file))
const state = new Map()
const cycles = []

function visit(file, trail) {
  if (state.get(file) === 'done') return
  if (state.get(file) === 'open') {
    cycles.push([...trail.slice(trail.indexOf(file)), file].map(each => relative('src', each)).join(' → '))
    return
  }
  state.set(file, 'open')
  for (const next of importsOf(file)) visit(next, [...trail, file])
  state.set(file, 'done')
}
for (const file of files) visit(file, [])

if (cycles.length > 0) {
  console.error(`Import cycles:\n${cycles.join('\n')}`)
  process.exit(1)
}
