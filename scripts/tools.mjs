// What the project's commands share. Plain JavaScript, since it runs before anything is installed.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const ports = { app: 4400, cloud: 4401, media: 4402 }

/** Runs a command to its end; a failure ends this one too. */
export function run(command, args, env = {}) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  if (status !== 0) process.exit(status ?? 1)
}

/** Installs the packages unless they stand there as the lock file wants them. */
export function installPackages() {
  const installed = 'node_modules/.package-lock.json'
  const isCurrent = existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs
  if (isCurrent) return
  console.log('Installing packages…')
  run('npm', ['ci', '--no-audit', '--no-fund'])
}

function findOnPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(existsSync)
}

/** The Chromium that drives the tests: one that is there, else the system's package, else the test tool's own. */
export function findChromium() {
  const find = () =>
    process.env.CHROMIUM_PATH ?? findOnPath(['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'])
  const known = find()
  if (known) return known
  console.log('Installing Chromium…')
  if (process.getuid?.() === 0 && findOnPath(['apt-get'])) {
    spawnSync('apt-get', ['update'], { stdio: 'inherit' })
    spawnSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium'], { stdio: 'inherit' })
    const installed = find()
    if (installed) return installed
  }
  run('npx', ['playwright', 'install', 'chromium'])
  return ''
}

/** Starts something that goes on until this process ends. */
export function start(command, args, { env = {}, quiet = false } = {}) {
  const child = spawn(command, args, {
    stdio: quiet ? ['ignore', 'ignore', 'inherit'] : 'inherit',
    env: { ...process.env, ...env },
  })
  const stop = () => child.kill()
  process.on('exit', stop)
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit())
  return child
}

export async function waitFor(url, limitMs = 30_000) {
  for (const end = Date.now() + limitMs; Date.now() < end; ) {
    try {
      if ((await fetch(url)).ok) return
    } catch {
      // Not up yet.
    }
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  throw new Error(`${url} doesn't answer`)
}

export function readJson(path) {
  return JSON.parse(readFileSync(path, 'utf8'))
}
