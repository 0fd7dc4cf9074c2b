// Everything that must hold before a change lands. Each step stops the run when it fails.
import { mkdirSync } from 'node:fs'
import { findChromium, installPackages, readJson, run } from './tools.mjs'

installPackages()
const chromium = findChromium()
mkdirSync('.cache', { recursive: true })

run('npx', ['tsc', '--noEmit', '-p', '.'])
run('npx', ['biome', 'ci', '--error-on-warnings', '.'])
run('node', ['scripts/check_cycles.mjs'])
run('npx', ['vitest', 'run', '--reporter=default', '--reporter=json', '--outputFile=.cache/unit.json'])
run('npx', ['playwright', 'test'], { CHROMIUM_PATH: chromium })

const unit = readJson('.cache/unit.json')
const journeys = readJson('.cache/journeys.json').stats
console.log(`${unit.numPassedTests + journeys.expected + journeys.flaky} passed, 0 failed`)
