import { readdirSync } from 'node:fs'
import type { Family } from './family'

/** The media host serves photos and videos, the main host everything else. */
type Host = 'main' | 'media'

interface FamilyFile {
  readonly default?: Family
  readonly host?: Host
}

export interface Route {
  readonly method: string
  readonly pattern: RegExp
  readonly answer: Family[string]
}

interface FoundRoute extends Route {
  readonly host: Host
  readonly file: string
  /**
   * Sort key that puts fixed parts of a path before parameters such as `:id`. Two routes that match the same requests
   * have the same rank.
   */
  readonly rank: string
}

export const filesOfFamilies = (): readonly string[] =>
  readdirSync(new URL('families', import.meta.url)).filter(file => /^\w+\.ts$/.test(file))

/** Returns a regular expression for a path, with a group for each of its `:names`. */
export function patternOf(path: string): RegExp {
  const pattern = path.replace(/[.*+?^$()]/g, '\\$&').replace(/:(\w+)/g, '(?<$1>[^/]+)')
  return new RegExp(`^${pattern}$`)
}

/** Loads the routes of all files in `families/`, the most specific ones first. Throws if two of them are the same. */
export async function findRoutes(): Promise<Readonly<Record<Host, readonly Route[]>>> {
  const routes = (await Promise.all(filesOfFamilies().map(loadRoutes))).flat()
  routes.sort((one, other) => (one.rank < other.rank ? -1 : 1))
  routes.forEach(({ rank, host, file }, index) => {
    const next = routes[index + 1]
    if (next?.rank === rank && next.host === host) throw new Error(`${file} and ${next.file} both answer ${rank}`)
  })
  return { main: routes.filter(({ host }) => host === 'main'), media: routes.filter(({ host }) => host === 'media') }
}

async function loadRoutes(file: string): Promise<FoundRoute[]> {
  const { default: family, host = 'main' }: FamilyFile = await import(`./families/${file.replace('.ts', '')}.ts`)
  if (!family) throw new Error(`families/${file} has no family as its default export`)
  return Object.entries(family).map(([key, answer]) => {
    const [method = '', path = ''] = key.split(' ')
    return { host, file, method, answer, pattern: patternOf(path), rank: key.replace(/:\w+/g, '~') }
  })
}
