import type { Page } from '@playwright/test'
import type { MapPage } from '../kit/map_page/main'
import type { MapController } from '../src/map_sdk/map_controller'
import { test, expect as usualExpect } from './app'

declare const page: MapPage
declare let map: MapController

// Without a graphics chip every picture takes its time.
test.use({ deviceScaleFactor: 1 })
const expect = usualExpect.configure({ timeout: 20_000 })
const url = `${process.env.KIT_URL}map_page/`

/** Opens a map and puts one of everything on it. */
async function openMap(browserPage: Page, style: 'none' | 'hybrid' = 'none'): Promise<void> {
  await browserPage.goto(url)
  await browserPage.evaluate(async style => {
    const opened = await page.open({ style })
    page.fill(opened)
    Object.assign(globalThis, { map: opened })
  }, style)
}

/** Ids of what lies at a place on the screen, the highest first. */
const idsAt = (browserPage: Page, x: number, y: number, layers: readonly string[]) =>
  browserPage.evaluate(({ x, y, layers }) => map.view.featuresAt({ x, y }, layers).map(({ id }) => String(id)), {
    x,
    y,
    layers,
  })

const shownPins = (browserPage: Page) =>
  browserPage.evaluate(() =>
    map.view
      .renderedFeatures(['camera_point', 'camera_selection'])
      .map(({ id }) => String(id))
      .sort(),
  )

test('opens with the world on board when nobody can be reached, and draws everything', async ({ page: phone }) => {
  await phone.route(
    address => !url.startsWith(address.origin),
    route => route.abort(),
  )
  await openMap(phone, 'hybrid')
  await expect(phone.getByRole('status')).toContainText('can’t be reached')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  await phone.evaluate(() => map.view.moveCamera({ zoom: 4 }))
  await expect.poll(() => phone.evaluate(() => map.view.renderedFeatures(['town']).length)).toBeGreaterThan(2)
})

test.describe('without a file of its engine', () => {
  test.use({ expectedErrors: [/Worker failed to load/] })

  test('says that nothing stands on the map while its engine lacks a file, and draws it when that comes', async ({
    page: phone,
  }) => {
    await phone.route(/maplibre-gl-worker/, route => route.abort())
    await openMap(phone)
    await expect(phone.getByRole('status')).toContainText('can’t be drawn')
    await phone.unroute(/maplibre-gl-worker/)
    await expect.poll(() => shownPins(phone)).toContain('feeder')
    await expect(phone.getByRole('status')).toBeHidden()
  })
})

test('a style that can’t be loaded leaves the present one and says so', async ({ page: phone }) => {
  await openMap(phone)
  await phone.route(/\/maps\/styles\//, route => route.fulfill({ status: 503 }))
  await phone.evaluate(() => map.applyStyle('light'))
  await expect(phone.getByRole('status')).toContainText('didn’t load')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  await phone.evaluate(() => map.view.moveCamera({ zoom: 4 }))
  await expect.poll(() => phone.evaluate(() => map.view.renderedFeatures(['land']).length)).toBeGreaterThan(0)
  await phone.unroute(/\/maps\/styles\//)
  await phone.evaluate(() => map.applyStyle('light'))
  await expect(phone.getByRole('status')).toBeHidden()
})

test('land that was missing when the signal went comes by itself', async ({ page: phone, context }) => {
  await openMap(phone, 'hybrid')
  const asked = new Set<string>()
  const answered = new Set<string>()
  phone.on('request', request => request.url().includes('/satellite/') && asked.add(request.url()))
  phone.on('requestfinished', request => answered.add(request.url()))
  const isWhole = () => phone.evaluate(() => map.view.isLoaded('satellite'))
  await expect.poll(isWhole).toBe(true)
  await context.setOffline(true)
  asked.clear()
  await phone.evaluate(() => {
    const { lat, lon } = map.view.cameraState.value.center
    map.view.moveCamera({ point: { lat: lat + 0.03, lon: lon + 0.03 } })
  })
  await expect.poll(() => asked.size).toBeGreaterThan(0)
  expect(await isWhole()).toBe(false)
  await expect(phone.getByRole('status')).toContainText('can’t be reached')
  await context.setOffline(false)
  await expect.poll(isWhole, { timeout: 10_000 }).toBe(true)
  expect([...asked].filter(url => !answered.has(url))).toEqual([])
  await expect(phone.getByRole('status')).toBeHidden()
  // One note for all of them.
  expect(await phone.evaluate(() => page.faults)).toHaveLength(1)
})

test('without a signal the land that was seen before is still there', async ({ page: phone, context }) => {
  await openMap(phone, 'hybrid')
  const isWhole = () => phone.evaluate(() => map.view.isLoaded('satellite'))
  await expect.poll(isWhole).toBe(true)
  await context.setOffline(true)
  await phone.evaluate(() => map.applyStyle('terrain'))
  // Said at once, not after a while of hope.
  await expect(phone.getByRole('status')).toContainText('didn’t load', { timeout: 3000 })
  await phone.evaluate(() => map.applyStyle('hybrid'))
  await expect(phone.getByRole('status')).toBeHidden()
  await expect.poll(isWhole).toBe(true)
})

test('land that is refused is told of once, not for each of its pieces', async ({ page: phone }) => {
  let refused = 0
  await phone.route(/\/satellite\//, route => {
    refused += 1
    return route.fulfill({ status: 403 })
  })
  await openMap(phone, 'hybrid')
  await expect.poll(() => phone.evaluate(() => map.view.isLoaded('satellite'))).toBe(true)
  expect(refused).toBeGreaterThan(3)
  expect(await phone.evaluate(() => page.faults)).toHaveLength(1)
})

test('while the first style is slow, everything stands on the world on board', async ({ page: phone }) => {
  let release = () => {}
  const held = new Promise<void>(resolve => {
    release = resolve
  })
  await phone.route(/\/maps\/styles\//, async route => {
    await held
    await route.continue()
  })
  await openMap(phone, 'hybrid')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  expect(await phone.evaluate(() => map.view.base.state.value)).not.toBe('shown')
  release()
  await expect.poll(() => phone.evaluate(() => map.view.base.state.value)).toBe('shown')
  await expect.poll(() => shownPins(phone)).toContain('feeder')
})

test('weather gives way to that of another time only when all of it is there', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => page.featuresOf(map).weather.setWeather(['forecastRadar']))
  const layers = () =>
    phone.evaluate(() => ({
      progress: page.featuresOf(map).weather.progress.value,
      opacities: map.view.scene.layers.flatMap(layer =>
        layer.type === 'raster' ? [layer.paint?.['raster-opacity']] : [],
      ),
    }))
  await expect.poll(layers).toEqual({ progress: 'complete', opacities: [0.5] })
  await phone.route(/\/weather\//, () => {})
  await phone.evaluate(() => {
    for (let hour = 1; hour <= 40; hour += 1) page.featuresOf(map).weather.setWeather(['forecastRadar'], hour * 60)
  })
  await phone.waitForTimeout(1000)
  expect(await layers()).toEqual({ progress: 'loading', opacities: [0.5, 0] })
  await phone.unroute(/\/weather\//)
  await phone.evaluate(() => page.featuresOf(map).weather.setWeather(['forecastRadar'], 60))
  await expect.poll(layers).toEqual({ progress: 'complete', opacities: [0.5] })
})

test('weather that is refused is told of, and leaves no former hour in its place', async ({ page: phone }) => {
  await openMap(phone)
  const show = (minutes: number) =>
    phone.evaluate(minutes => page.featuresOf(map).weather.setWeather(['forecastRadar'], minutes), minutes)
  const progress = () => phone.evaluate(() => page.featuresOf(map).weather.progress.value)
  const pictures = () => phone.evaluate(() => map.view.scene.layers.filter(({ type }) => type === 'raster').length)
  await show(0)
  await expect.poll(progress).toBe('complete')
  for (const [hours, status] of [403, 503].entries()) {
    await phone.route(/\/weather\//, route => route.fulfill({ status }))
    await show((hours + 1) * 60)
    await expect.poll(progress).toBe('failed')
    expect(await pictures()).toBe(1)
    await phone.unroute(/\/weather\//)
  }
  // What was only late comes by itself.
  await expect.poll(progress).toBe('complete')
})

test('a piece of the weather that was refused once comes by itself', async ({ page: phone }) => {
  test.slow()
  await openMap(phone)
  const progress = () => phone.evaluate(() => page.featuresOf(map).weather.progress.value)
  await phone.route(/\/weather\//, route => route.fulfill({ status: 403 }), { times: 1 })
  await phone.evaluate(() => page.featuresOf(map).weather.setWeather(['forecastRadar']))
  await expect.poll(progress).toBe('failed')
  await expect.poll(progress, { timeout: 40_000 }).toBe('complete')
})

test('ten changes of style lose nothing and keep the order', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(async () => {
    const { cameras, markers, areas } = page.featuresOf(map)
    const at = map.view.cameraState.value.center
    const corner = (lon: number, lat: number) => ({ lon: at.lon + lon, lat: at.lat + lat })
    const square = [corner(-0.001, -0.001), corner(0.001, -0.001), corner(0.001, 0.001), corner(-0.001, 0.001)]
    const styles = ['satellite', 'light', 'none', 'hybrid', 'private'] as const
    for (let round = 0; round < 10; round += 1) {
      const switched = map.applyStyle(styles[round % styles.length] ?? 'none')
      cameras.setCameras([
        { id: '0012', ...at, deviceType: 'camera', angle: 90 },
        { id: `round ${round}`, ...corner(0.003, 0), deviceType: 'feeder' },
      ])
      areas.setPolygons([
        { id: `area ${round}`, points: [square], fillColor: 'red', zIndex: 2 },
        { id: 'below', points: [square], fillColor: 'green', zIndex: 1 },
      ])
      markers.setMarkers(round % 2 ? markers.markers.slice(0, 1) : [])
      // Some changes come while the style is on its way, some right after.
      if (round % 3) await switched
    }
    cameras.select('0012')
    await map.applyStyle('light')
  })
  await expect.poll(() => shownPins(phone)).toEqual(['0012', 'round 9'])
  const { x, y } = await phone.evaluate(() => map.view.screenPointOf(map.view.cameraState.value.center))
  const layers = ['camera_point', 'polygons_fill_layer_0', 'polygons_fill_layer_1', 'location_dot', 'ranch_woods']
  await expect.poll(() => idsAt(phone, x, y, layers)).toEqual(['0012', 'locationIcon', 'area 9', 'below', 'undefined'])
  expect(await phone.evaluate(() => page.faults)).toEqual([])
})

test('what changes while the graphics are lost is there when they return', async ({ page: phone }) => {
  await openMap(phone)
  await expect.poll(() => shownPins(phone)).toContain('feeder')
  await phone.evaluate(async () => {
    const { cameras } = page.featuresOf(map)
    const loss = document.querySelector('canvas')?.getContext('webgl2')?.getExtension('WEBGL_lose_context')
    loss?.loseContext()
    await new Promise(resolve => setTimeout(resolve, 50))
    cameras.setCameras([{ id: 'late', ...map.view.cameraState.value.center, deviceType: 'camera' }])
    loss?.restoreContext()
  })
  await expect.poll(() => shownPins(phone)).toEqual(['late'])
})

test('a finger that stops the map on its way doesn’t leave it with the room of a closed sheet', async ({
  page: phone,
}) => {
  await openMap(phone)
  const offCenter = () =>
    phone.evaluate(() => {
      const { view } = map
      return Math.abs(view.screenPointOf(view.cameraState.value.center).y - view.size.height / 2)
    })
  await phone.evaluate(() => map.view.moveCamera({ bottomPadding: 256 }))
  expect(await offCenter()).toBeCloseTo(128)
  await phone.evaluate(() => map.view.moveCamera({ bottomPadding: 0, isAnimated: true }))
  await phone.mouse.move(200, 200)
  await phone.mouse.down()
  await phone.mouse.move(200, 240, { steps: 4 })
  await phone.mouse.up()
  await expect.poll(offCenter).toBeLessThan(1)
})

test('draws an area with a finger', async ({ page: phone }) => {
  await openMap(phone)
  const finger = await phone.context().newCDPSession(phone)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', x = 0, y = 0) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: x === 0 ? [] : [{ x, y }] })
  const drawing = () =>
    phone.evaluate(() => {
      const { drawing } = page.featuresOf(map)
      const { points, isClosed } = drawing.current?.state.value ?? { points: [], isClosed: false }
      return { corners: points.length, isClosed, isSelfCrossing: drawing.current?.measures.isSelfCrossing }
    })
  await phone.evaluate(() => void page.featuresOf(map).drawing.startDrawing('polygon'))
  // Quick taps draw, they don't zoom.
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
    for (let x = 120; x <= 360; x += 20) await touch('touchMove', x, 400)
    await touch(end)
  }
  // A corner follows a finger that has rested on it.
  await touch('touchStart', 100, 500)
  await phone.waitForTimeout(500)
  await drag('touchCancel')
  await expect.poll(drawing).toEqual({ corners: 4, isClosed: false, isSelfCrossing: true })
  expect(await middle()).toEqual(center)
  await phone.evaluate(() => page.featuresOf(map).drawing.current?.undo())
  await expect.poll(drawing).toEqual({ corners: 4, isClosed: false, isSelfCrossing: false })

  await phone.touchscreen.tap(100, 300)
  await expect.poll(drawing).toEqual({ corners: 4, isClosed: true, isSelfCrossing: false })
  // One that goes on at once moves the map. If the machine stalled in between, it would have rested.
  await Promise.all([touch('touchStart', 100, 500), touch('touchMove', 120, 400)])
  await drag()
  await expect.poll(middle).not.toEqual(center)
  expect(await drawing()).toEqual({ corners: 4, isClosed: true, isSelfCrossing: false })
})

test('a tap goes to what lies on top', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => {
    const { cameras, areas, lines } = page.featuresOf(map)
    const taps: string[] = []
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
    await phone.waitForTimeout(600)
    return phone.evaluate(() => (globalThis as unknown as { taps: string[] }).taps.splice(0))
  }
  const both = { lat: 34.6476, lon: -94.1773 }
  expect(await tap(both)).toEqual(['field'])
  await phone.evaluate(() => {
    page.featuresOf(map).areas.ignoreTapEvents = true
  })
  expect(await tap(both)).toEqual(['map'])
  const feeder = await phone.evaluate(() => {
    const found = page.featuresOf(map).cameras.cameras.find(({ id }) => id === 'feeder')
    return { lat: found?.lat ?? 0, lon: found?.lon ?? 0 }
  })
  expect(await tap(feeder)).toEqual(['feeder'])
})

test('a tap on a marker opens that one, not the one behind or beside it', async ({ page: phone }) => {
  await openMap(phone)
  await phone.evaluate(() => {
    const { markers, cameras } = page.featuresOf(map)
    const taps: string[] = []
    Object.assign(globalThis, { taps })
    markers.onMarkerTap = ({ id }) => taps.push(id)
    cameras.onCameraTap = ({ id }) => taps.push(id)

    const icon = { key: 'tall', draw: () => new ImageData(new Uint8ClampedArray(90 * 150 * 4).fill(255), 90, 150) }
    const at = (x: number, y: number) => map.view.pointAt({ x, y })
    // 30 by 50 on the screen, standing on their feet. The list has the front one first.
    markers.setMarkers([
      { id: 'front', ...at(200, 440), icon },
      { id: 'behind', ...at(205, 410), icon },
      { id: 'nowhere', lat: Number.NaN, lon: 0, icon },
    ])
    cameras.setCameras([{ id: 'camera', ...at(235, 405), deviceType: 'camera' }])
  })
  await expect.poll(() => idsAt(phone, 200, 400, ['markers_0'])).toEqual(['front', 'behind'])
  const tap = async (x: number, y: number) => {
    await phone.touchscreen.tap(x, y)
    await phone.waitForTimeout(600)
    return phone.evaluate(() => (globalThis as unknown as { taps: string[] }).taps.splice(0))
  }
  // Its head lies over the feet of the one behind, and a camera's pin is near.
  expect(await tap(210, 400)).toEqual(['front'])
  expect(await tap(205, 370)).toEqual(['behind'])
  expect(await tap(235, 425)).toEqual(['camera'])
})

test('the heat map compares what is on the screen, cameras in a cluster too', async ({ page: phone }) => {
  await openMap(phone)
  const seen = () =>
    phone.evaluate(() =>
      page
        .featuresOf(map)
        .heatMap.rendered.value.map(({ item, ratio, clusterId }) => ({ id: item.id, ratio, isAlone: clusterId === '' }))
        .sort((a, b) => a.id.localeCompare(b.id)),
    )
  const show = (values: readonly number[], apart: number) =>
    phone.evaluate(
      ({ values, apart }) => {
        const { lon, lat } = map.view.cameraState.value.center
        page.featuresOf(map).heatMap.setHeatMaps(
          values.map((value, index) => {
            const cones = [{ angle: 0, value, ratio: 1, size: 1 }]
            return { id: `0${index}`, lon: lon + index * apart, lat, radius: 80, cones }
          }),
        )
      },
      { values, apart },
    )
  await show([3, 1], 0.002)
  await expect.poll(seen).toEqual([
    { id: '00', ratio: 0.75, isAlone: true },
    { id: '01', ratio: 0.25, isAlone: true },
  ])
  await show([2, 1, 1], 0.00001)
  await expect.poll(seen).toEqual([
    { id: '00', ratio: 0.5, isAlone: false },
    { id: '01', ratio: 0.25, isAlone: false },
    { id: '02', ratio: 0.25, isAlone: false },
  ])
})
