/*
 * Draws every export of the icon asset modules, grouped by module, below a total count. The
 * modules are found by a file pattern, so a new one turns up without a change here.
 */
import text from '../../src/theme/text.module.css'
import { Icon, type IconComponent } from '../../src/widgets/icons/icon'
import { State } from '../state'

export const title = 'Icons'

type Family = Readonly<Record<string, IconComponent>>

/**
 * Eager loading yields the modules themselves instead of functions that import them, so they can
 * be listed at once. The pattern must stay a literal, as it is resolved during the build.
 */
const files = import.meta.glob<Family>('../../src/widgets/icons/assets/*.ts', { eager: true })
/**
 * The expression strips the folders and the ending: "../assets/arrows.ts" becomes "arrows".
 */
const families = Object.entries(files).map(([path, family]) => ({
  name: path.replace(/^.*\/|\.ts$/g, ''),
  icons: Object.entries(family),
}))

export default function Icons() {
  // Counts exports, so an icon exported by two modules counts twice.
  const all = families.flatMap(({ icons }) => icons)
  return (
    <>
      <p>{all.length} names</p>
      {families.map(({ name, icons }) => (
        <State key={name} name={`assets/${name}`}>
          <div style={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(5rem, 1fr))', gap: 12 }}>
            {icons.map(([asset, icon]) => (
              <div key={asset}>
                <Icon of={icon} />
                <span className={text.labelSmall} style={{ overflowWrap: 'anywhere' }}>
                  {asset}
                </span>
              </div>
            ))}
          </div>
        </State>
      ))}
    </>
  )
}
