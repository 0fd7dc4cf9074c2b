import { type ComponentType, useEffect, useState } from 'react'
import text from '../src/theme/text.module.css'
import styles from './kit_page.module.css'

interface SampleFile {
  readonly title: string
  readonly default: ComponentType
}

const files = import.meta.glob<SampleFile>('./samples/*.tsx')
const nameOf = (path: string) => path.replace(/^.*\/|\.tsx$/g, '')
const names = Object.keys(files).map(nameOf).sort()
const textScales = [100, 130, 190]

/**
 * Shows most shared controls in their states. `?family=buttons&text=130` opens a group of controls at a text
 * size. The browser's developer tools can slow down or disable animations.
 */
export function KitPage() {
  const parameters = new URLSearchParams(location.search)
  const [name, setName] = useState(parameters.get('family') ?? names[0] ?? '')
  const [scale, setScale] = useState(Number(parameters.get('text') ?? 100))
  const [file, setFile] = useState<SampleFile>()

  useEffect(() => {
    document.documentElement.style.fontSize = `${scale}%`
    history.replaceState(null, '', `?family=${name}&text=${scale}`)
  }, [name, scale])
  useEffect(() => {
    setFile(undefined)
    void files[`./samples/${name}.tsx`]?.().then(setFile)
  }, [name])

  const Samples = file?.default
  return (
    <div className={styles.page}>
      <nav className={styles.bar}>
        <select aria-label="Family" value={name} onChange={event => setName(event.target.value)}>
          {names.map(each => (
            <option key={each}>{each}</option>
          ))}
        </select>
        <select aria-label="Text size" value={scale} onChange={event => setScale(Number(event.target.value))}>
          {textScales.map(each => (
            <option key={each} value={each}>
              {each} %
            </option>
          ))}
        </select>
      </nav>
      {file && Samples && (
        <section className={styles.sample}>
          <h2 className={text.headlineSmall}>{file.title}</h2>
          <Samples />
        </section>
      )}
    </div>
  )
}
