// What the project's commands share. Plain JavaScript, since it runs before anything is installed.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { constants } from 'node:os'
import { delimiter, join, resolve } from 'node:path'

/** Runs a command to its end; a failure ends this one too. */
function run(command, args) {
  const { status } = spawnSync(command, args, { stdio: ['ignore', 'inherit', 'inherit'] })
  if (status !== 0) process.exit(status ?? 1)
}

/** Installs the packages unless they stand there as the lock file wants them. */
export function installPackages() {
  const installed = 'node_modules/.package-lock.json'
  const isCurrent = existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs
  if (isCurrent) return
  console.log('Installing packages…')
  // Only errors: the packages that ask for a newer Node work with all versions named in the README.
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
}

function findOnPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(existsSync)
}

/** The Chromium of this machine, if there is one. */
export const knownChromium = () =>
  process.env.CHROMIUM_PATH ||
  findOnPath(['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chromium-headless-shell'])

/** Sees to it that there is a Chromium for the tests: the system's package, else the test tool's own. */
export function installChromium() {
  if (knownChromium()) return
  console.log('Installing Chromium…')
  if (process.getuid?.() === 0 && findOnPath(['apt-get'])) {
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const aptGet = (...args) =>
      spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'pipe'], encoding: 'utf8', env })
    const { stderr: updateErrors } = aptGet('update')
    const { stderr: installErrors } = aptGet('install', '-y', '--no-install-recommends', 'chromium')
    if (knownChromium()) return
    console.error(`${updateErrors}${installErrors}`)
  }
  run('npx', ['playwright', 'install', 'chromium'])
}

/**
 * Runs a tool of the project and tells its exit code, and what it had to say unless that went to the screen already.
 * Whatever it has started ends with this process.
 */
export function start(tool, args, { env = {}, isShown = false } = {}) {
  const output = isShown ? 'inherit' : 'pipe'
  const child = spawn(tool, args, {
    stdio: ['ignore', output, output],
    env: { ...process.env, ...env, PATH: `${resolve('node_modules/.bin')}${delimiter}${process.env.PATH}` },
    detached: true,
  })
  const end = () => {
    try {
      process.kill(-child.pid, 'SIGTERM')
    } catch {
      // It has ended already.
    }
  }
  process.on('exit', end)
  let said = ''
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', text => (said += text))
  return new Promise(done => {
    child.on('close', code => {
      process.off('exit', end)
      done({ code: code ?? 1, said })
    })
  })
}

/** Ends in order on every signal, so that what was started ends too. npm passes on only some, so its own end counts. */
export function endOnSignals() {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => process.exit(128 + constants.signals[signal]))
  }
  const { ppid } = process
  if (process.env.npm_lifecycle_event) setInterval(() => process.ppid !== ppid && process.exit(1), 500).unref()
}
