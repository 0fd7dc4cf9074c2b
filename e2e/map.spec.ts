/*
 * Opens the kit's map page in the test browser, disturbs its network, its graphics context or its
 * camera, and checks what the map then draws and reports. A test starts with `openMap`, which
 * leaves the map controller in a global of the browser page. After that, callbacks passed to
 * `evaluate` run in the browser and reach the map through this global, while routes and touches
 * are controlled from the test. Routes that have to affect the first load are set before
 * `openMap`. Drawing happens later than the calls that cause it, so most results are polled, and a
 * plain `expect` follows where the state must already be right.
 */
import type { Page, Route } from '@playwright/test'
import type { MapPage } from '../kit/map_page/main'
import type { MapController } from '../src/map_sdk/map_controller'
import { test, expect as usualExpect } from './app'

/**
 * Exists in the browser only, so it can be used inside `evaluate` callbacks but not in the test's
 * own code. The tests rename Playwright's `page` to `phone`, as it would otherwise hide this
 * global from the type checker.
 */
declare const page: MapPage
/**
 * Set by `openMap`, and gone after each navigation. A callback that uses it before `openMap` has
 * finished would fail.
 */
declare let map: MapController

// A lower resolution keeps the map fast: the test browser renders it without a graphics chip.
test.use({ deviceScaleFactor: 1 })
/**
 * Applies to each `expect` and `expect.poll` below that doesn't pass its own timeout.
 */
const expect = usualExpect.configure({ timeout: 20_000 })
/**
 * `KIT_URL` has to end with a slash, because the path is simply appended.
 */
const url = `${process.env.KIT_URL}map_page/`

/** Opens a map with one object of each kind. */
async function openMap(browserPage: Page, style: 'none' | 'hybrid' = 'none'): Promise<void> {
  // Loads the page anew even if it is already open. A second call in the same test therefore acts
  // as a restart: the page's memory is gone, but what the browser has stored remains.
  await browserPage.goto(url)
  // The style is passed as an argument because Playwright sends the callback to the browser as
  // text, where variables of the test don't exist.
  await browserPage.evaluate(async style => {
    const opened = await page.open({ style })
    page.fill(opened)
    // Later `evaluate` calls are separate scripts and share nothing but globals, so the controller
    // has to be put there.
    Object.assign(globalThis, { map: opened })
  }, style)
}

/** The IDs of the objects at a point on the screen, topmost first. */
const idsAt = (browserPage: Page, x: number, y: number, layers: readonly string[]) =>
  browserPage.evaluate(({ x, y, layers }) => map.view.renderedFeatures(layers, { x, y }).map(({ id }) => String(id)), {
    x,
    y,
    layers,
  })

/**
 * Looks in both layers, so that a camera is found whether it is selected or not. The IDs are
 * sorted, which makes comparisons independent of the drawing order, but duplicates stay visible.
 */
const shownPins = (browserPage: Page) =>
  browserPage.evaluate(() =>
    map.view
      .renderedFeatures(['camera_point', 'camera_selection'])
      .map(({ id }) => String(id))
      .sort(),
  )

test('shows the built-in world map and all objects when no server can be reached', async ({ page: phone }) => {
  // Cuts off each address whose origin isn't the start of the kit's own URL. The page itself still
  // loads, while requests to other servers fail at once.
  await phone.route(
    address => !url.startsWith(address.origin),
    route => route.abort(),
  )
  await openMap(phone, 'hybrid')
  await expect(phone.getByRole('status')).toContainText('didn’t load')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  // At zoom 4, a large part of the world is in view. As other servers are unreachable, the towns
  // counted next can only come from data that is delivered with the page.
  await phone.evaluate(() => map.view.moveCamera({ zoom: 4 }))
  await expect.poll(() => phone.evaluate(() => map.view.renderedFeatures(['town']).length)).toBeGreaterThan(2)
})

test.describe('when a file of the map engine is missing', () => {
  // The blocked file makes the app log this error, so it is declared as expected for this group of
  // tests only.
  test.use({ expectedErrors: [/Worker failed to load/] })

  test('reports that a part of the map is missing, and draws it when the file is available', async ({
    page: phone,
  }) => {
    // Must come before `openMap`, since the engine requests its worker while the map opens.
    await phone.route(/maplibre-gl-worker/, route => route.abort())
    await openMap(phone)
    await expect(phone.getByRole('status')).toContainText('Not everything has loaded yet')
    // Nothing reloads the page or calls the map after this line. The pins can appear only if the
    // app itself tries to load the file again.
    await phone.unroute(/maplibre-gl-worker/)
    await expect.poll(() => shownPins(phone)).toContain('feeder')
    await expect(phone.getByRole('status')).toBeHidden()
  })
})

test('keeps the current map style if a new one can’t be loaded', async ({ page: phone }) => {
  await openMap(phone)
  // The map is already open, so this affects only the style that is requested next.
  await phone.route(/\/maps\/styles\//, route => route.fulfill({ status: 503 }))
  await phone.evaluate(() => map.applyStyle('light'))
  await expect(phone.getByRole('status')).toContainText('didn’t load')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  await phone.evaluate(() => map.view.moveCamera({ zoom: 4 }))
  // The failed change must not leave an empty map: the land of the previous map is still drawn,
  // not just the pins on top.
  await expect.poll(() => phone.evaluate(() => map.view.renderedFeatures(['land']).length)).toBeGreaterThan(0)
  await phone.unroute(/\/maps\/styles\//)
  // Requests the same style as before. This works only if the failed attempt didn't count as
  // applied; otherwise the call would change nothing and the message would stay.
  await phone.evaluate(() => map.applyStyle('light'))
  await expect(phone.getByRole('status')).toBeHidden()
})

test('shows the built-in world map if the map engine rejects a style', async ({ page: phone }) => {
  await phone.route(/\/maps\/styles\//, async route => {
    const response = await route.fetch()
    // The response arrives and is valid JSON, but a style's `glyphs` must be a text. So the
    // download succeeds and the engine's own check fails, which is a different path than a 503
    // response.
    await route.fulfill({ response, json: { ...(await response.json()), glyphs: 5 } })
  })
  await openMap(phone, 'hybrid')
  await expect(phone.getByRole('status')).toContainText('didn’t load')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  await phone.evaluate(() => map.view.moveCamera({ zoom: 4 }))
  await expect.poll(() => phone.evaluate(() => map.view.renderedFeatures(['town']).length)).toBeGreaterThan(2)
})

test('loads missing map tiles when the connection is back', async ({ page: phone, context }) => {
  await openMap(phone, 'hybrid')
  const requestedUrls = new Set<string>()
  const loadedUrls = new Set<string>()
  // Collects only satellite tiles, since these are the ones that the moved map lacks.
  phone.on('request', request => request.url().includes('/satellite/') && requestedUrls.add(request.url()))
  // Requests that fail without a network don't trigger this event, so a tile gets into this set
  // only after it has really arrived.
  phone.on('requestfinished', request => loadedUrls.add(request.url()))
  const isComplete = () => phone.evaluate(() => map.view.isLoaded('satellite'))
  // The first view has to be complete before the connection is cut. Otherwise its late tiles would
  // mix with those that the move needs.
  await expect.poll(isComplete).toBe(true)
  await context.setOffline(true)
  // From here on, the set contains just the tiles that are requested after the connection was
  // lost.
  requestedUrls.clear()
  await phone.evaluate(() => {
    const { lat, lon } = map.view.cameraState.value.center
    map.view.moveCamera({ point: { lat: lat + 0.03, lon: lon + 0.03 } })
  })
  // Waits until the moved map has asked for tiles. Before that, the map could still count as
  // loaded, and the next check would say nothing.
  await expect.poll(() => requestedUrls.size).toBeGreaterThan(0)
  expect(await isComplete()).toBe(false)
  await expect(phone.getByRole('status')).toContainText('didn’t load')
  await context.setOffline(false)
  await expect.poll(isComplete, { timeout: 10_000 }).toBe(true)
  // Compares by URL: each tile requested since the cut must have been loaded in the end, so none
  // of the failed ones may be given up.
  expect([...requestedUrls].filter(url => !loadedUrls.has(url))).toEqual([])
  await expect(phone.getByRole('status')).toBeHidden()
  // The app logs a single error for all failed tiles, not one for each.
  expect(await phone.evaluate(() => page.faults)).toHaveLength(1)
})

test('shows cached map tiles without a network', async ({ page: phone, context }) => {
  await openMap(phone, 'hybrid')
  const isComplete = () => phone.evaluate(() => map.view.isLoaded('satellite'))
  await expect.poll(isComplete).toBe(true)
  await context.setOffline(true)
  // The terrain style hasn't been shown in this test before, so there is nothing stored for it.
  await phone.evaluate(() => map.applyStyle('terrain'))
  // The message appears immediately, without waiting for retries.
  await expect(phone.getByRole('status')).toContainText('didn’t load', { timeout: 3000 })
  // The network is still off. The hybrid style and its tiles can come only from what was stored
  // during the first display.
  await phone.evaluate(() => map.applyStyle('hybrid'))
  await expect(phone.getByRole('status')).toBeHidden()
  await expect.poll(isComplete).toBe(true)
})

test('shows the last map after a restart, while the map service fails or doesn’t respond', async ({ page: phone }) => {
  const isComplete = () => phone.evaluate(() => map.view.isLoaded('satellite'))
  await openMap(phone, 'hybrid')
  // This first run fills the storage that both restarts below depend on, so it has to finish
  // before any request is blocked.
  await expect.poll(isComplete).toBe(true)
  // Playwright also turns off the browser's own cache, as if all tiles in it were outdated.
  for (const respond of [() => {}, (route: Route) => route.fulfill({ status: 503 })]) {
    // The first handler never answers, so requests hang; the second one answers with 503 at once.
    // Playwright asks the newest matching route first, so the second round isn't caught by the
    // silent handler of the first.
    await phone.route(/\/maps\//, respond)
    await openMap(phone, 'hybrid')
    // The state distinguishes the real style from the built-in map, which also shows pins.
    // Checking the pins alone would pass with the fallback, too.
    await expect.poll(() => phone.evaluate(() => map.view.base.state.value)).toBe('shown')
    await expect.poll(isComplete).toBe(true)
  }
})

test('draws a map style without the layers and sources that the engine doesn’t know', async ({ page: phone }) => {
  // The pattern ends after one path segment, so `mapbox/x` matches but `mapbox/x/sprite` doesn't.
  // Only the style documents are changed, not the files that belong to them.
  await phone.route(/\/maps\/styles\/v1\/mapbox\/[^/]+$/, async route => {
    const response = await route.fetch()
    const style = await response.json()
    // The unknown layer gets a source that exists, so its type is the only thing wrong with it.
    const [source] = Object.keys(style.sources)
    const unknownLayer = { id: 'new', type: 'clouds', source }
    // Here the layer's type is known but its source isn't. If only the source were removed, this
    // layer would refer to nothing, so both have to go.
    const layerWithUnknownSource = { id: 'newer', type: 'fill', source: 'houses' }
    // One bad layer comes first and the other last, so the valid layers in between have to survive
    // on both sides.
    const layers = [unknownLayer, ...style.layers, layerWithUnknownSource]
    const sources = { ...style.sources, houses: { type: 'model' } }
    await route.fulfill({ response, json: { ...style, layers, sources } })
  })
  // Covers both ways to get a style: `hybrid` when the map opens, and `light` as a change on a
  // running map.
  for (const style of ['hybrid', 'light'] as const) {
    if (style === 'hybrid') await openMap(phone, style)
    else await phone.evaluate(() => map.applyStyle('light'))
    await expect.poll(() => phone.evaluate(() => map.view.base.state.value)).toBe('shown')
    await expect.poll(() => shownPins(phone)).toContain('feeder')
  }
})

test('shows the names of map styles with rules for a tilted map, but no hidden layers', async ({ page: phone }) => {
  const countOf = (layer: string) => phone.evaluate(id => map.view.renderedFeatures([id]).length, layer)
  await openMap(phone, 'hybrid')
  await expect.poll(() => countOf('ranch_road_name')).toBeGreaterThan(0)
  await phone.evaluate(() => map.applyStyle('private'))
  await expect.poll(() => countOf('private_name')).toBeGreaterThan(0)
  // Checked once, without polling. The style's name layer is already drawn at this point, so a
  // count of 0 can't mean that the style is still loading.
  expect(await countOf('private_draft')).toBe(0)
})

test('reports refused map tiles only once', async ({ page: phone }) => {
  let refused = 0
  await phone.route(/\/satellite\//, route => {
    refused += 1
    return route.fulfill({ status: 403 })
  })
  await openMap(phone, 'hybrid')
  // A refused tile counts as finished, unlike one that failed for lack of a network: there,
  // `isLoaded` stays false until the tile arrives.
  await expect.poll(() => phone.evaluate(() => map.view.isLoaded('satellite'))).toBe(true)
  // Makes sure that there were at least four refusals. With a single one, the next check for one
  // logged error would prove nothing.
  expect(refused).toBeGreaterThan(3)
  expect(await phone.evaluate(() => page.faults)).toHaveLength(1)
})

test('shows all objects on the built-in world map while the first style loads', async ({ page: phone }) => {
  // The empty function satisfies the type checker. It is replaced at once, because a promise runs
  // its callback immediately.
  let release = () => {}
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  await phone.route(/\/maps\/styles\//, async route => {
    // All style requests wait for the same promise, and those that come after the release pass
    // without delay.
    await released
    await route.continue()
  })
  // Has to resolve while the style is still held back. If opening waited for the style, the test
  // would never reach `release()`.
  await openMap(phone, 'hybrid')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  // Confirms that the pins were seen on the built-in map, not on a style that slipped through.
  expect(await phone.evaluate(() => map.view.base.state.value)).not.toBe('shown')
  release()
  await expect.poll(() => phone.evaluate(() => map.view.base.state.value)).toBe('shown')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
})

test('replaces a weather layer only when the new one has completely loaded', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => page.featuresOf(map).weather.setWeather(['forecastRadar']))
  // Reads the progress and the layers in one call, so both values belong to the same moment.
  const layers = () =>
    phone.evaluate(() => ({
      progress: page.featuresOf(map).weather.progress.value,
      opacities: map.view.scene.layers.flatMap(layer =>
        layer.type === 'raster' ? [layer.paint?.['raster-opacity']] : [],
      ),
    }))
  await expect.poll(layers).toEqual({ progress: 'complete', opacities: [0.5] })
  // Never answers, so new weather tiles stay pending and the replacement can't complete.
  await phone.route(/\/weather\//, () => {})
  await phone.evaluate(() => {
    // All 40 changes, from 60 to 2400 minutes, are made in one go, as when a user drags quickly
    // along the timeline.
    for (let hour = 1; hour <= 40; hour += 1) page.featuresOf(map).weather.setWeather(['forecastRadar'], hour * 60)
  })
  await phone.waitForTimeout(1000)
  // The old layer stays visible at 0.5, and one new layer waits at opacity 0. If each change added
  // a layer, there would be up to 41 entries.
  expect(await layers()).toEqual({ progress: 'loading', opacities: [0.5, 0] })
  await phone.unroute(/\/weather\//)
  // Picks another time than the 2400 minutes that are still pending, whose requests were never
  // answered. The new layer then replaces both the waiting and the visible one.
  await phone.evaluate(() => page.featuresOf(map).weather.setWeather(['forecastRadar'], 60))
  await expect.poll(layers).toEqual({ progress: 'complete', opacities: [0.5] })
})

test('reports a weather layer that fails to load, and removes the previous one', async ({ page: phone }) => {
  await openMap(phone)
  const show = (minutes: number) =>
    phone.evaluate(minutes => page.featuresOf(map).weather.setWeather(['forecastRadar'], minutes), minutes)
  const progress = () => phone.evaluate(() => page.featuresOf(map).weather.progress.value)
  const countRasterLayers = () =>
    phone.evaluate(() => map.view.scene.layers.filter(({ type }) => type === 'raster').length)
  await show(0)
  await expect.poll(progress).toBe('complete')
  // `entries` yields the index with each status: 403 is tested at 60 minutes and 503 at 120. Each
  // round needs a new time, since a layer that is already shown wouldn't load again.
  for (const [hours, status] of [403, 503].entries()) {
    await phone.route(/\/weather\//, route => route.fulfill({ status }))
    await show((hours + 1) * 60)
    await expect.poll(progress).toBe('failed')
    // One raster layer is left, the failed one. An old forecast that stayed on the map would be
    // taken for the chosen time.
    expect(await countRasterLayers()).toBe(1)
    await phone.unroute(/\/weather\//)
  }
  // After a temporary failure (503) the layer loads by itself.
  await expect.poll(progress).toBe('complete')
})

test('retries a weather tile that was refused', async ({ page: phone }) => {
  // Triples the test's time limit, as the last poll alone may take 40 seconds.
  test.slow()
  await openMap(phone)
  const progress = () => phone.evaluate(() => page.featuresOf(map).weather.progress.value)
  // Refuses just the first request; the others pass. One missing tile is enough to make the layer
  // count as failed.
  await phone.route(/\/weather\//, route => route.fulfill({ status: 403 }), { times: 1 })
  await phone.evaluate(() => page.featuresOf(map).weather.setWeather(['forecastRadar']))
  await expect.poll(progress).toBe('failed')
  // No call sets the weather again, so only a retry by the app can complete the layer.
  await expect.poll(progress, { timeout: 40_000 }).toBe('complete')
})

test('keeps all objects and their order through ten changes of the map style', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(async () => {
    const { cameras, markers, areas } = page.featuresOf(map)
    const at = map.view.cameraState.value.center
    const corner = (lon: number, lat: number) => ({ lon: at.lon + lon, lat: at.lat + lat })
    // A square of 0.002 degrees around the center of the map, so that a point query at the center
    // hits both areas.
    const square = [corner(-0.001, -0.001), corner(0.001, -0.001), corner(0.001, 0.001), corner(-0.001, 0.001)]
    const styles = ['satellite', 'light', 'none', 'hybrid', 'private'] as const
    for (let round = 0; round < 10; round += 1) {
      // Not awaited here, because the objects below should change while the style loads. Rounds 0,
      // 3, 6 and 9 don't wait at all, so the next style is requested while this one may still be
      // loading.
      const styleLoaded = map.applyStyle(styles[round % styles.length] ?? 'none')
      cameras.setCameras([
        { id: '0012', ...at, deviceType: 'camera', angle: 90 },
        { id: `round ${round}`, ...corner(0.003, 0), deviceType: 'feeder' },
      ])
      // The area with the higher `zIndex` is listed first, so the order on the map must follow
      // `zIndex` and not the list.
      areas.setPolygons([
        { id: `area ${round}`, points: [square], fillColor: 'red', zIndex: 2 },
        { id: 'below', points: [square], fillColor: 'green', zIndex: 1 },
      ])
      markers.setMarkers(round % 2 ? markers.markers.slice(0, 1) : [])
      // Makes some changes while the map's style is loading, and others right after that.
      if (round % 3) await styleLoaded
    }
    cameras.select('0012')
    // Round 9 has just requested `private` without waiting for it. The style that was requested
    // last has to win.
    await map.applyStyle('light')
  })
  // Only the cameras of the last round are left. `0012` appears once, although it is selected.
  await expect.poll(() => shownPins(phone)).toEqual(['0012', 'round 9'])
  const { x, y } = await phone.evaluate(() => map.view.screenPointOf(map.view.cameraState.value.center))
  const layers = ['camera_point', 'polygons_fill_layer_0', 'polygons_fill_layer_1', 'location_dot', 'ranch_woods']
  // Topmost first: the camera, the user's location, the area with `zIndex` 2, the one with 1, and
  // finally the woods of the map style. That feature has no ID, which `String` turns into
  // `undefined`.
  await expect.poll(() => idsAt(phone, x, y, layers)).toEqual(['0012', 'locationIcon', 'area 9', 'below', 'undefined'])
  expect(await phone.evaluate(() => page.faults)).toEqual([])
})

test('shows changes that were made while the WebGL context was lost', async ({ page: phone }) => {
  await openMap(phone)
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  await phone.evaluate(async () => {
    const { cameras } = page.featuresOf(map)
    // A canvas returns its existing context when the same type is requested again, so this reaches
    // the one that the map draws with.
    const contextLoss = document.querySelector('canvas')?.getContext('webgl2')?.getExtension('WEBGL_lose_context')
    contextLoss?.loseContext()
    // The browser reports the loss with an event, not during the call. The pause lets the map
    // notice it before the cameras change.
    await new Promise(resolve => setTimeout(resolve, 50))
    cameras.setCameras([{ id: 'late', ...map.view.cameraState.value.center, deviceType: 'camera' }])
    contextLoss?.restoreContext()
  })
  await expect.poll(() => shownPins(phone)).toEqual(['late'])
})

test('removes the padding of a closed sheet even if the user interrupts the animation', async ({ page: phone }) => {
  await openMap(phone)
  // The distance in pixels between the camera's center and the middle of the view. Panning moves
  // both together, so only padding can change the result.
  const offCenter = () =>
    phone.evaluate(() => {
      const { view } = map
      return Math.abs(view.screenPointOf(view.cameraState.value.center).y - view.size.height / 2)
    })
  await phone.evaluate(() => map.view.moveCamera({ bottomPadding: 256 }))
  // Padding of 256 px at the bottom moves the center up by half of that, 128 px.
  expect(await offCenter()).toBeCloseTo(128)
  await phone.evaluate(() => map.view.moveCamera({ bottomPadding: 0, isAnimated: true }))
  // The drag starts while the animation is still running, and thereby stops it. The rest of the
  // padding has to disappear nevertheless.
  await phone.mouse.move(200, 200)
  await phone.mouse.down()
  await phone.mouse.move(200, 240, { steps: 4 })
  await phone.mouse.up()
  await expect.poll(offCenter).toBeLessThan(1)
})

test('doesn’t move back after the user has zoomed with the mouse wheel', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => map.view.moveTemporarily('card', { zoom: 12 }))
  // The wheel must turn after the temporary move has ended, so that the zoom beyond 12 is clearly
  // the user's.
  await phone.evaluate(() => map.view.waitUntilStill())
  await phone.mouse.move(100, 200)
  await phone.mouse.wheel(0, -100)
  await expect.poll(() => phone.evaluate(() => map.view.cameraState.value.zoom)).toBeGreaterThan(12)
  // `false` means that the map stays where it is. Moving back would undo what the user has just
  // done.
  expect(await phone.evaluate(() => map.view.moveBack('card'))).toBe(false)
})

test('is still after a turn of the mouse wheel at the limit of the zoom', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => map.view.moveCamera({ zoom: 20 }))
  await phone.mouse.move(100, 200)
  await phone.mouse.wheel(0, -100)
  // The map takes a moment until it handles the wheel, and then waits whether the user turns it further.
  await phone.evaluate(async () => {
    const calls: Promise<void>[] = []
    for (let call = 0; call < 20; call++) {
      // The promises are collected instead of awaited, so that 20 calls spread over half a second
      // fall into different phases of the wheel's handling. Each of them has to resolve, or the
      // test runs into its time limit.
      calls.push(map.view.waitUntilStill())
      await new Promise(resolve => setTimeout(resolve, 25))
    }
    await Promise.all(calls)
  })
})

test('moves straight to a new place, even while a sheet closes', async ({ page: phone }) => {
  await openMap(phone)
  const latitudes = await phone.evaluate(() => {
    const { view } = map
    const { lat, lon } = view.cameraState.value.center
    view.moveCamera({ bottomPadding: 256 })
    // This animation has only begun when the next move is made. Everything up to `unsubscribe`
    // runs without a pause, so no frame of the animation can come in between.
    view.moveCamera({ bottomPadding: 0, isAnimated: true })
    const passed: number[] = []
    const states = view.cameraState.subscribe(({ center }) => passed.push(center.lat - lat))
    view.moveCamera({ point: { lat: lat + 0.1, lon } })
    states.unsubscribe()
    // The first entry is the state at the time of subscribing, not a result of the move.
    return passed.slice(1)
  })
  // Exactly one state, at the destination. Intermediate positions would be additional entries.
  expect(latitudes.map(latitude => latitude.toFixed(3))).toEqual(['0.100'])
})

test('draws an area by touch', async ({ page: phone }) => {
  await openMap(phone)
  // Playwright's touchscreen can only tap. Pressing, moving and lifting a finger separately needs
  // the browser's debugging protocol.
  const finger = await phone.context().newCDPSession(phone)
  // Without a position, the list of touch points is empty, as the protocol requires for `touchEnd`
  // and `touchCancel`.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', x = 0, y = 0) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: x === 0 ? [] : [{ x, y }] })
  const drawing = () =>
    phone.evaluate(() => {
      const { drawing } = page.featuresOf(map)
      const { points, isClosed } = drawing.current?.state.value ?? { points: [], isClosed: false }
      return { corners: points.length, isClosed, isSelfCrossing: drawing.current?.measures.isSelfCrossing }
    })
  // `void` keeps the callback from returning anything, so `evaluate` doesn't wait for the result
  // of `startDrawing`.
  await phone.evaluate(() => void page.featuresOf(map).drawing.startDrawing('polygon'))
  // Quick taps add corners instead of zooming.
  for (const [x, y] of [
    [100, 300],
    [300, 300],
    [300, 500],
    [100, 500],
  ] as const) {
    await phone.touchscreen.tap(x, y)
  }
  await expect.poll(drawing).toEqual({ corners: 4, isClosed: false, isSelfCrossing: false })

  const middle = () => phone.evaluate(() => map.view.cameraState.value.center)
  const center = await middle()
  const drag = async (end: 'touchEnd' | 'touchCancel' = 'touchEnd') => {
    // Thirteen steps to the right at a height of 400 px, ending at x = 360.
    for (let x = 120; x <= 360; x += 20) await touch('touchMove', x, 400)
    await touch(end)
  }
  // A corner can be dragged after a long press.
  await touch('touchStart', 100, 500)
  // Holds the finger still long enough to count as a long press, which decides that the corner
  // moves and not the map.
  await phone.waitForTimeout(500)
  await drag('touchCancel')
  // The last corner is now at about (360, 400). The edge from there back to (100, 300) crosses the
  // right side, x = 300, at a height of about 377. The closing edge thus counts, although the area
  // isn't closed yet.
  await expect.poll(drawing).toEqual({ corners: 4, isClosed: false, isSelfCrossing: true })
  expect(await middle()).toEqual(center)
  // One step back reverts the whole drag, not just the last of its moves.
  await phone.evaluate(() => page.featuresOf(map).drawing.current?.undo())
  await expect.poll(drawing).toEqual({ corners: 4, isClosed: false, isSelfCrossing: false })

  // Tapping the first corner closes the area instead of adding a fifth one. The position is still
  // right because the map hasn't moved.
  await phone.touchscreen.tap(100, 300)
  await expect.poll(drawing).toEqual({ corners: 4, isClosed: true, isSelfCrossing: false })
  // A finger that moves immediately pans the map instead of dragging the corner. Both events are sent at once, since a
  // pause on a busy machine would count as a long press.
  await Promise.all([touch('touchStart', 100, 500), touch('touchMove', 120, 400)])
  await drag()
  await expect.poll(middle).not.toEqual(center)
  expect(await drawing()).toEqual({ corners: 4, isClosed: true, isSelfCrossing: false })
})

test('passes a tap to the topmost object', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => {
    const { cameras, areas, lines } = page.featuresOf(map)
    const taps: string[] = []
    // The handlers run in the browser long after this call, so the list has to be a global that
    // later calls can read.
    Object.assign(globalThis, { taps })
    cameras.onCameraTap = ({ id }) => taps.push(id)
    areas.onPolygonTap = ({ id }) => taps.push(id)
    lines.onLineTap = ({ id }) => taps.push(id)
    map.onMapTap = () => taps.push('map')
  })
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  const tap = async (place: { readonly lat: number; readonly lon: number }) => {
    const { x, y } = await phone.evaluate(place => map.view.screenPointOf(place), place)
    await phone.touchscreen.tap(x, y)
    // Lets the app report the tap, and keeps two successive taps from counting as a double tap.
    await phone.waitForTimeout(600)
    // Returns the recorded taps and empties the list, so each check sees only its own tap.
    return phone.evaluate(() => (globalThis as unknown as { taps: string[] }).taps.splice(0))
  }
  const insideBoth = { lat: 34.6476, lon: -94.1773 }
  expect(await tap(insideBoth)).toEqual(['field'])
  await phone.evaluate(() => {
    // The same place now passes the tap on to the map, so areas that ignore taps mustn't swallow
    // them.
    page.featuresOf(map).areas.ignoreTapEvents = true
  })
  expect(await tap(insideBoth)).toEqual(['map'])
  const feeder = await phone.evaluate(() => {
    const found = page.featuresOf(map).cameras.cameras.find(({ id }) => id === 'feeder')
    return { lat: found?.lat ?? 0, lon: found?.lon ?? 0 }
  })
  expect(await tap(feeder)).toEqual(['feeder'])
})

test('opens the tapped marker, not one behind or beside it', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => {
    const { markers, cameras } = page.featuresOf(map)
    const taps: string[] = []
    Object.assign(globalThis, { taps })
    markers.onMarkerTap = ({ id }) => taps.push(id)
    cameras.onCameraTap = ({ id }) => taps.push(id)

    // Opaque in all its pixels, so a tap anywhere within the rectangle is a tap on the marker.
    const icon = { key: 'tall', draw: () => new ImageData(new Uint8ClampedArray(90 * 150 * 4).fill(255), 90, 150) }
    const at = (x: number, y: number) => map.view.pointAt({ x, y })
    // The icons are 30 by 50 px, with their bottom edge at the location. The front marker is first in the list.
    markers.setMarkers([
      { id: 'front', ...at(200, 440), icon },
      { id: 'behind', ...at(205, 410), icon },
      { id: 'nowhere', lat: Number.NaN, lon: 0, icon },
    ])
    cameras.setCameras([{ id: 'camera', ...at(235, 405), deviceType: 'camera' }])
  })
  // The marker without a valid latitude must neither appear nor keep the others from being drawn.
  await expect.poll(() => idsAt(phone, 200, 400, ['markers_0'])).toEqual(['front', 'behind'])
  const tap = async (x: number, y: number) => {
    await phone.touchscreen.tap(x, y)
    await phone.waitForTimeout(600)
    return phone.evaluate(() => (globalThis as unknown as { taps: string[] }).taps.splice(0))
  }
  // The top of the front marker covers the bottom of the marker behind it, and a camera's marker is close to both.
  // Still, each tap selects only the marker that the user sees there.
  expect(await tap(210, 400)).toEqual(['front'])
  // The front marker covers the heights from 390 to 440 px, and the one behind it 360 to 410. The
  // tap before, at 400, was within both; this one, at 370, is only within the rear one.
  expect(await tap(205, 370)).toEqual(['behind'])
  expect(await tap(235, 425)).toEqual(['camera'])
})

/** Shows a heat map with one camera for each number of photos. `apart` is the distance between them in degrees. */
const showHeatMap = (phone: Page, values: readonly number[], apart: number) =>
  phone.evaluate(
    ({ values, apart }) => {
      const { lon, lat } = map.view.cameraState.value.center
      page.featuresOf(map).heatMap.setHeatMaps(
        values.map((value, index) => {
          // One direction holds all photos of the camera, hence its share of 1.
          const cones = [{ angle: 0, value, ratio: 1, size: 1 }]
          return { id: `0${index}`, lon: lon + index * apart, lat, radius: 80, cones }
        }),
      )
    },
    { values, apart },
  )

test('compares the visible cameras in the heat map, including those in a cluster', async ({ page: phone }) => {
  await openMap(phone)
  const heatMapItems = () =>
    phone.evaluate(() =>
      page
        .featuresOf(map)
        .heatMap.rendered.value.map(({ item, ratio, clusterId }) => ({ id: item.id, ratio, isAlone: clusterId === '' }))
        .sort((a, b) => a.id.localeCompare(b.id)),
    )
  // The shares refer to the sum of all visible cameras: 3 of 4 photos are 0.75, and 1 of 4 is
  // 0.25.
  await showHeatMap(phone, [3, 1], 0.002)
  await expect.poll(heatMapItems).toEqual([
    { id: '00', ratio: 0.75, isAlone: true },
    { id: '01', ratio: 0.25, isAlone: true },
  ])
  // The cameras are now so close together that they form a cluster. The shares are still
  // calculated for each camera, 2 of 4 and twice 1 of 4, not for the cluster as a whole.
  await showHeatMap(phone, [2, 1, 1], 0.00001)
  await expect.poll(heatMapItems).toEqual([
    { id: '00', ratio: 0.5, isAlone: false },
    { id: '01', ratio: 0.25, isAlone: false },
    { id: '02', ratio: 0.25, isAlone: false },
  ])
})

test('shows the directions of the cameras in the heat map after zooming in and out again', async ({ page: phone }) => {
  const countAt = async (zoom: number, layer: string) => {
    await phone.evaluate(zoom => map.view.moveCamera({ zoom }), zoom)
    await expect.poll(() => phone.evaluate(layer => map.view.renderedFeatures([layer]).length, layer)).toBe(1)
  }
  await openMap(phone)
  await showHeatMap(phone, [3], 0)
  await countAt(15, 'heat_map_cone_images_layer')
  await countAt(18, 'heat_map_cone_layer')
  // Repeats the first check, because the layer for the lower zoom has to come back after the other
  // one has replaced it.
  await countAt(15, 'heat_map_cone_images_layer')
})
