import { expect, test } from 'vitest'

const files = import.meta.glob<Readonly<Record<string, unknown>>>('../*/*_routes.ts', { eager: true })

test('there are no pages of a troubleshooting wizard', () => {
  const paths = Object.values(files)
    .flatMap(file => Object.values(file))
    .flatMap(each => (typeof each === 'object' && each !== null && 'path' in each ? String(each.path) : []))
  expect(paths.length).toBeGreaterThan(20)
  expect(paths.filter(path => path.includes('/wizard/'))).toEqual([])
})
