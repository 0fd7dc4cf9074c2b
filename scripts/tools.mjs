// Functions that the project's commands share. Plain JavaScript, since it runs before any package is installed.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { constants } from 'node:os'
import { delimiter, join, resolve } from 'node:path'

/** Runs a command and waits for it. If it fails, exits with its code. */
function run(command, args) {
  const { status } = spawnSync(command, args, { stdio: ['ignore', 'inherit', 'inherit'] })
  if (status !== 0) process.exit(status ?? 1)
}

/** Installs the packages if the lock file has changed since the last installation. */
export function installPackages() {
  const installed = 'node_modules/.package-lock.json'
  const isCurrent = existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs
  if (isCurrent) return
  console.log('Installing packages…')
  // Hides warnings about packages that ask for a newer Node.js, because these packages also work with all versions
  // named in the README.
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])
}

function findOnPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(existsSync)
}

/** The path of an installed Chromium, if there is one. */
export const findChromium = () =>
  process.env.CHROMIUM_PATH ||
  findOnPath(['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chromium-headless-shell'])

/**
 * Installs a Chromium for the tests unless there is one: the system's package if possible, otherwise Playwright's own.
 */
export function installChromium() {
  if (findChromium()) return
  console.log('Installing Chromium…')
  if (process.getuid?.() === 0 && findOnPath(['apt-get'])) {
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const aptGet = (...args) =>
      spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'pipe'], encoding: 'utf8', env })
    const { stderr: updateErrors } = aptGet('update')
    const { stderr: installErrors } = aptGet('install', '-y', '--no-install-recommends', 'chromium')
    if (findChromium()) return
    console.error(`${updateErrors}${installErrors}`)
  }
  run('npx', ['playwright', 'install', 'chromium'])
}

/**
 * Runs a tool of the project. Resolves with its exit code, and its output unless that was shown directly. The tool and
 * its child processes end with this process.
 */
export function start(tool, args, { env = {}, isShown = false } = {}) {
  const outputMode = isShown ? 'inherit' : 'pipe'
  const child = spawn(tool, args, {
    stdio: ['ignore', outputMode, outputMode],
    env: { ...process.env, ...env, PATH: `${resolve('node_modules/.bin')}${delimiter}${process.env.PATH}` },
    detached: true,
  })
  const end = () => {
    try {
      process.kill(-child.pid, 'SIGTERM')
    } catch {
      // The child process has already ended.
    }
  }
  process.on('exit', end)
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', text => (output += text))
  return new Promise(done => {
    child.on('close', code => {
      process.off('exit', end)
      done({ code: code ?? 1, output })
    })
  })
}

/**
 * Exits properly when it is stopped, so that child processes end too. npm doesn't forward all signals, so this process
 * also exits when npm has ended.
 */
export function endOnSignals() {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => process.exit(128 + constants.signals[signal]))
  }
  const { ppid } = process
  if (process.env.npm_lifecycle_event) setInterval(() => process.ppid !== ppid && process.exit(1), 500).unref()
}
