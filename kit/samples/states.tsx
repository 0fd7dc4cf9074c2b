import { Camera, CameraOff } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { RadialGradientErrorWidget } from '../../src/features/plans/radial_gradient_error_widget'
import { createLoadedState, createLoadingState, type Loadable } from '../../src/kernel/state'
import { Icon } from '../../src/widgets/icons/icon'
import { AnimatedImageWidget } from '../../src/widgets/states/animated_image_widget'
import { LoadableRowsView } from '../../src/widgets/states/loadable_rows_view'
import { CommonErrorWidget, ErrorBar } from '../../src/widgets/states/loadable_view'
import { PlaceholderWidget } from '../../src/widgets/states/placeholders_and_shimmering_skeletons'
import { MessageCenterLoadingWidget } from '../../src/widgets/states/skeletons'
import { SlideUpSwitcher } from '../../src/widgets/states/slide_up_switcher'
import { Button } from '../../src/widgets/touch/button'
import { KitScope } from '../kit_scope'
import { Bleed, State } from '../state'

export const title = 'States'

const again = { label: 'Try again', onTap: () => {} }
const close = { label: 'Close', onTap: () => {} }
const prices = ['$9.99 a month', '$99 a year']

function Screen({ children }: { readonly children: ReactNode }) {
  return (
    <Bleed>
      <div style={{ display: 'flex', height: 440, background: 'var(--surface-container)' }}>{children}</div>
    </Bleed>
  )
}

const Rows = ({ value }: { readonly value: Loadable<readonly string[]> }) => (
  <div style={{ display: 'flex', flex: 1, flexDirection: 'column' }}>
    <LoadableRowsView
      value={value}
      failed="Your cameras didn’t load"
      image={Camera}
      onRetry={() => {}}
      empty={{ title: 'No cameras yet', action: { label: 'Add a camera', onTap: () => {} } }}
    >
      {all => all.join()}
    </LoadableRowsView>
  </div>
)

export default function States() {
  const [price, setPrice] = useState(0)
  return (
    <>
      <KitScope>
        <State name="no content yet, didn’t load">
          <Screen>
            <PlaceholderWidget
              image={CameraOff}
              title="No photos yet"
              message="They show up here when a camera sees something."
            />
          </Screen>
          <Screen>
            <PlaceholderWidget image={CameraOff} title="Your cameras didn’t load" action={again} />
          </Screen>
        </State>
        <State name="rows of a page: loading, none yet">
          <Screen>
            <Rows value={createLoadingState()} />
          </Screen>
          <Screen>
            <Rows value={createLoadedState([])} />
          </Screen>
        </State>
        <State name="whole page">
          <Screen>
            <RadialGradientErrorWidget
              header={<Icon of={Camera} size={132} />}
              title="Your camera didn’t answer"
              message="Switch it off and on."
              primaryAction={again}
              tertiaryAction={close}
            />
          </Screen>
        </State>
        <State name="a part of a page, a list that kept its data">
          <CommonErrorWidget failed="The wind didn’t load" onRetry={() => {}} />
          <Bleed>
            <ErrorBar message="New photos didn’t load." onRetry={() => {}} />
          </Bleed>
        </State>
        <State name="a price that changes, photos shown alternately">
          <Button look="outlined" onClick={() => setPrice(1 - price)}>
            <SlideUpSwitcher of={price}>{prices[price]}</SlideUpSwitcher>
          </Button>
          <AnimatedImageWidget
            count={3}
            image={index => (
              <div style={{ display: 'grid', placeItems: 'center', aspectRatio: 16 / 9, background: 'var(--surface)' }}>
                {index + 1}
              </div>
            )}
          />
        </State>
        <State name="loading">
          <Screen>
            <div style={{ flex: 1 }}>
              <MessageCenterLoadingWidget />
            </div>
          </Screen>
        </State>
      </KitScope>
      <KitScope isOnline={false}>
        <State name="offline, without and with a button">
          <Screen>
            <PlaceholderWidget image={CameraOff} title="Nothing" message="Nothing" />
          </Screen>
          <Screen>
            <PlaceholderWidget image={CameraOff} title="Nothing" action={again} />
          </Screen>
        </State>
      </KitScope>
    </>
  )
}
