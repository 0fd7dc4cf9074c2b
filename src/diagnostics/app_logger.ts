import { AppConfig } from '../kernel/app_config'
import { AppFailure } from '../kernel/failure'
import { isBrowserPageClosing } from '../platform/page_leaving'
import { maskLabelledValues } from './log_masker'
import { LogsStorage } from './logs_storage'

type TypeMessage = 'debug' | 'info' | 'warning' | 'error'

const consoleMethods = { debug: 'debug', info: 'info', warning: 'warn', error: 'error' } as const

/**
 * The app's logger. Masks each entry and writes it to the console and to the files for bug reports. Never throws and
 * never delays the caller.
 */
export const AppLogger = {
  logsStorage: new LogsStorage(),

  /** Stores the log in a database of the signed-in user. Undefined if nobody is signed in. */
  logTo(databaseName: string | undefined): void {
    this.logsStorage = this.logsStorage.startNext(databaseName)
  },

  d(message: unknown): void {
    write('debug', message)
  },
  i(message: unknown): void {
    write('info', message)
  },
  w(message: unknown): void {
    write('warning', message)
  },
  e(message: unknown, error?: unknown): void {
    const isNoConnection = error instanceof AppFailure && error.kind === 'unreachable'
    if (isNoConnection && isBrowserPageClosing()) return
    write('error', message, error)
  },
}

function write(level: TypeMessage, message: unknown, error?: unknown): void {
  const line = maskLabelledValues(lineText(level, message, error, new Date()))
  // biome-ignore lint/suspicious/noConsole: only the logger may use the console
  console[consoleMethods[level]](line.trimEnd())
  AppLogger.logsStorage.append(line)
}

function lineText(level: TypeMessage, message: unknown, error: unknown, now: Date): string {
  const caller = import.meta.env.DEV ? callerTag() : ''
  const about = error === undefined ? '' : `. ${describeError(error)}`
  return `${timeText(now)} ${AppConfig.version} ${level.toUpperCase()}: ${caller}${message}${about}\n`
}

/** Includes the cause of an error, but a stack trace only for programming errors. */
function describeError(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  if (error.cause !== undefined) return `${error} (${error.cause})`
  const isOwnFault = error instanceof TypeError || error instanceof ReferenceError || error instanceof RangeError
  return isOwnFault && error.stack ? `${error}\n${error.stack}` : String(error)
}

function timeText(now: Date): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const day = `${two(now.getDate())}-${two(now.getMonth() + 1)}-${two(now.getFullYear() % 100)}`
  const time = `${two(now.getHours())}:${two(now.getMinutes())}:${two(now.getSeconds())}`
  return `${day}  ${time}.${String(now.getMilliseconds()).padStart(3, '0')}`
}

function callerTag(): string {
  const frames = new Error().stack?.split('\n').slice(1) ?? []
  const caller = frames.find(frame => !/app_logger|node_modules/.test(frame))
  const place = caller?.match(/(\w+\.tsx?)[^:]*(:\d+:\d+)/)
  return place ? `[ ${place[1]}${place[2]} ] ` : ''
}
