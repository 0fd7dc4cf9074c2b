import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

const fileName = 'licenses.json'
const readJson = (file: string) => JSON.parse(readFileSync(file, 'utf8')) as Record<string, unknown>

/**
 * Serves `licenses.json`: the packages that the app contains, with their licenses. The build lists all of them, the
 * development server only direct dependencies.
 */
export function licenses(): Plugin {
  return {
    name: 'licenses',
    config: () => ({ build: { license: { fileName } } }),
    configureServer({ middlewares }) {
      middlewares.use(`/${fileName}`, (_, response) => {
        response.setHeader('Content-Type', 'application/json')
        response.end(JSON.stringify(Object.keys(readJson('package.json').dependencies ?? {}).map(licenseOf)))
      })
    },
  }
}

function licenseOf(name: string) {
  const folder = `node_modules/${name}`
  const { version, license } = readJson(`${folder}/package.json`)
  const file = readdirSync(folder).find(each => /^licen[sc]e/i.test(each))
  return { name, version, identifier: license, text: file && readFileSync(`${folder}/${file}`, 'utf8') }
}
