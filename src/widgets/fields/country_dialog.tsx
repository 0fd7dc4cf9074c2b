import { useId, useMemo, useState } from 'react'
import type { UserRegion } from '../../kernel/app_config'
import type { DialogProps } from '../../kernel/feedback'
import { type CountryWithDialingCode, searchCountries } from '../../utils/phone_countries'
import { EditorDialog } from '../frames/editor_dialog'
import styles from './country_dialog.module.css'
import { CountryFlag } from './country_flag'
import { fieldTexts as texts } from './field_texts'
import { RadioRow } from './radio_and_checkbox_rows'
import { TextField } from './text_field'

interface Countries {
  readonly region: UserRegion
  readonly chosen: CountryWithDialingCode['code']
}

/** Number of countries that are rendered at a time. All 245 at once would take half a second on an old phone. */
const chunkSize = 24

/** Dialog to select a country. It can be searched by name, nationality or dialing code. */
export function CountryDialog({ argument, close }: DialogProps<Countries, CountryWithDialingCode['code']>) {
  const [chosen, setChosen] = useState(argument.chosen)
  const [query, setQuery] = useState('')
  const [count, setCount] = useState(chunkSize)
  const found = useMemo(() => countriesFor(argument.region, query), [argument.region, query])
  const name = useId()
  return (
    <EditorDialog title={texts.chooseCountry} place="top" onCancel={() => close()} onSave={() => close(chosen)}>
      <div className={styles.search}>
        <TextField
          label={texts.search}
          type="search"
          autoComplete="off"
          hasHelp={false}
          value={query}
          onValue={setQuery}
        />
      </div>
      <div className={styles.countries} role="radiogroup" aria-label={texts.chooseCountry}>
        {found.slice(0, count).map(country => (
          <RadioRow
            key={country.code}
            name={name}
            label={country.name}
            second={country.dialCode}
            lead={<CountryFlag country={country.code} />}
            isOn={country.code === chosen}
            onChoose={() => setChosen(country.code)}
          />
        ))}
        {count < found.length && <EndOfList key={count} onSeen={() => setCount(count + chunkSize)} />}
        {found.length === 0 && <p className={styles.none}>{texts.noCountry}</p>}
      </div>
    </EditorDialog>
  )
}

function EndOfList({ onSeen }: { readonly onSeen: () => void }) {
  const watch = (end: HTMLElement | null) => {
    if (!end) return
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && onSeen(), { scrollMargin: '800px' })
    observer.observe(end)
    return () => observer.disconnect()
  }
  return <div ref={watch} className={styles.end} />
}

/** In the US region, the US and Canada come first. Elsewhere, the order is alphabetical. */
function countriesFor(region: UserRegion, query: string): readonly CountryWithDialingCode[] {
  const found = searchCountries(query)
  if (region === 'us') return found
  const { compare } = new Intl.Collator('en')
  return [...found].sort((a, b) => compare(a.name, b.name))
}
