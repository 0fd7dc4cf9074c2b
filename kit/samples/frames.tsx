/*
 * Puts whole pages into boxes of a fixed height to show titles, actions, tabs, a stepper,
 * instructions and the states of loading. Cards plays the part of content that loads: it begins
 * with the state it is given, and a retry takes it through loading to the loaded cards by means of
 * a timer, without any request. The frames around it only vary what PageFrame is given.
 */
import { CardSim, CreditCard, Plus, Settings } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { AppFailure } from '../../src/kernel/failure'
import { createLoadedState, createLoadFailedState, createLoadingState, type Loadable } from '../../src/kernel/state'
import text from '../../src/theme/text.module.css'
import { AppBarButton } from '../../src/widgets/frames/app_bar'
import { InstructionContent, InstructionIcon } from '../../src/widgets/frames/instruction_content'
import { PageFrame } from '../../src/widgets/frames/page_frame'
import { PageTabs } from '../../src/widgets/frames/page_tabs'
import { StepperWidget } from '../../src/widgets/frames/stepper_widget'
import { LinkRow } from '../../src/widgets/setting_rows/link_row'
import { LoadableView } from '../../src/widgets/states/loadable_view'
import { PhotoAndTextSkeleton } from '../../src/widgets/states/skeletons'
import { Button } from '../../src/widgets/touch/button'
import { KitScope } from '../kit_scope'
import { Bleed, State } from '../state'

export const title = 'Pages'

/**
 * Serves three ends: content that is there at once, the earlier state handed to a failed one, and
 * the result of each retry.
 */
const cards = createLoadedState<readonly string[]>(['Visa 4242', 'Mastercard 1881'])
const broken = new AppFailure('refused', 'Simulated error')

/**
 * The flex box stretches its page to the full 480 pixels, as a window would. An outline takes up
 * no room, so unlike a border it leaves the size of the page alone.
 */
function Screen({ children }: { readonly children: ReactNode }) {
  return (
    <Bleed>
      <div style={{ display: 'flex', height: 480, outline: '1px solid var(--surface-container-highest)' }}>
        {children}
      </div>
    </Bleed>
  )
}

/**
 * Simulates loading. The retry handler moves to a loading state made from the current one, the
 * effect notices it and starts the timer, and the timer puts the cards in place.
 */
function Cards({ value }: { readonly value: Loadable<readonly string[]> }) {
  // The given value counts only for the first render; a later one doesn't replace what is shown.
  const [now, setNow] = useState(value)
  useEffect(() => {
    // Only a loading state that a retry brought about goes on to the timer. A loading state that
    // is still the very object passed in gets none, which lets a sample stand still while loading.
    // The comparison is by identity, not by content.
    if (now === value || now.status !== 'loading') return
    // Waits 1.5 seconds, long enough for the loading state to be seen. The result is always the
    // loaded cards, so a retry never fails.
    const timer = setTimeout(() => setNow(cards), 1500)
    // Stops a pending timer when the component goes away, for example with its tab, or when the
    // state changes first.
    return () => clearTimeout(timer)
  }, [now, value])
  return (
    <LoadableView
      value={now}
      skeleton={<PhotoAndTextSkeleton />}
      failed="Your cards didn’t load"
      failedIcon={CreditCard}
      onRetry={() => setNow(createLoadingState(now))}
    >
      {names => names.map(name => <LinkRow key={name} name="Payment card" value={name} onOpen={() => {}} />)}
    </LoadableView>
  )
}

/**
 * The two failed samples differ in what they have to fall back on: the first is given the loaded
 * cards as its earlier state, the second nothing but the failure.
 */
export default function Frames() {
  // PageTabs is told which tab to show, so the choice is kept here. The value has to match the key
  // of one of the tabs, "cards" or "bills".
  const [tab, setTab] = useState('cards')
  // One element used in two pages. React mounts it separately in each place, so they share no
  // state.
  const edit = <AppBarButton icon={Plus} label="Add card" onTap={() => {}} />
  return (
    <KitScope>
      <State name="title, action, main button">
        <Screen>
          <PageFrame title="Cards" actions={edit} bottom={<Button look="filled">Pay</Button>}>
            <Cards value={cards} />
          </PageFrame>
        </Screen>
      </State>
      <State name="a long title hides the label of the button, then takes two lines">
        <Screen>
          <PageFrame title="Payment settings" hasBack={false} actions={edit}>
            <Cards value={createLoadFailedState(broken, cards)} />
          </PageFrame>
        </Screen>
        <Screen>
          <PageFrame
            title="The old oak at the far end of the meadow"
            isName
            actions={<AppBarButton icon={Settings} label="Settings" onTap={() => {}} />}
          >
            <Cards value={createLoadFailedState(broken)} />
          </PageFrame>
        </Screen>
      </State>
      <State name="tabs">
        <Screen>
          <PageFrame title="Payments" content="fills">
            <PageTabs
              tabs={[
                { key: 'cards', title: 'Cards', content: <Cards value={cards} /> },
                {
                  key: 'bills',
                  title: 'Bills',
                  content: <LinkRow name="Dec 31, 2026" value="$18" onOpen={() => {}} />,
                },
              ]}
              shown={tab}
              onShow={setTab}
            />
          </PageFrame>
        </Screen>
      </State>
      <State name="one of several steps">
        <Screen>
          <PageFrame title="Cards" banner={<StepperWidget title="Paying for Creek Crossing" progress={0.5} />}>
            <Cards value={cards} />
          </PageFrame>
        </Screen>
      </State>
      <State name="instructions for a manual step">
        <Screen>
          <PageFrame title="SIM card" bottom={<Button look="filled">It’s in</Button>}>
            <InstructionContent>
              <InstructionIcon of={CardSim} />
              <h2 className={text.headlineSmall}>Insert the new card</h2>
              <p className={text.bodyMedium}>Its clipped corner goes first.</p>
            </InstructionContent>
          </PageFrame>
        </Screen>
      </State>
      <State name="loading">
        <Screen>
          <PageFrame title="Cards">
            <Cards value={createLoadingState()} />
          </PageFrame>
        </Screen>
      </State>
    </KitScope>
  )
}
