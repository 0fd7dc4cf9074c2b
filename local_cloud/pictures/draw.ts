/**
 * Draws all photos and videos of the local cloud's cameras, and writes their manifest. All random details have fixed
 * seeds. Run this after changing the album, the animals or the sites:
 *
 *   npx tsx local_cloud/pictures/draw.ts
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from '@playwright/test'
import { createServer } from 'vite'
import { type Clip, clips, panorama, photos, type Shot } from './album'
import { type Daylight, type Picture, picturesFolder, readPictures } from './manifest'
import type {} from './studio'

const folder = fileURLToPath(picturesFolder)
/**
 * Sets both the number of frames drawn and the encoder's frame rate, so a clip keeps its length if
 * this changes.
 */
const framesPerSecond = 15

/**
 * Returns the first file named chromium among the PATH folders, in their order.
 */
function browserOnPath(): string {
  const places = (process.env.PATH ?? '').split(delimiter).map(place => join(place, 'chromium'))
  const found = places.find(place => existsSync(place))
  if (!found) throw new Error('Chromium is not on the PATH')
  return found
}

/**
 * Decodes the base64 part after the comma of a data address, writes it, and returns the size in
 * bytes.
 */
function save(name: string, dataAddress: string, into = folder): number {
  const bytes = Buffer.from(dataAddress.slice(dataAddress.indexOf(',') + 1), 'base64')
  writeFileSync(join(into, name), bytes)
  return bytes.length
}

function lightOf({ mood }: Shot): Daylight {
  if (mood === 'infrared') return 'infrared'
  return mood === 'dawn' || mood === 'dusk' ? 'twilight' : 'day'
}

/**
 * Collects the manifest fields that photos, videos and panorama parts have in common.
 */
function detailsOf(shot: Shot) {
  const { site, season, clock, temperatureF, moonPhase } = shot
  return { site, season, light: lightOf(shot), clock, temperatureF, moonPhase }
}

async function drawPhoto(page: Page, shot: Shot, index: number): Promise<Picture> {
  // The callback runs inside the browser page and can't see variables of this process, so the
  // index is passed as an argument. It has to mean the same shot in the page's album as in this
  // one.
  const taken = await page.evaluate(at => window.studio.photo(at), index)
  const { name } = shot
  const file = `${name}.jpg`
  const thumb = `${name}_thumb.jpg`
  // Only the full picture counts toward the bytes in the manifest, not the thumbnail or the
  // colorized version.
  const bytes = save(file, taken.picture)
  save(thumb, taken.thumb)
  const photo: Picture = { name, kind: 'photo', ...detailsOf(shot), subjects: taken.subjects, file, thumb, bytes }
  if (!taken.colorized) return photo
  const colorized = `${name}_colorized.jpg`
  save(colorized, taken.colorized)
  return { ...photo, colorized }
}

/**
 * Draws the still images first, then each frame as a JPEG in a temporary folder, and has ffmpeg
 * join the frames into a WebM file.
 */
async function drawVideo(page: Page, clip: Clip, index: number): Promise<Picture> {
  const { name, seconds } = clip
  const frames = mkdtempSync(join(tmpdir(), 'frames-'))
  const [file, poster, thumb] = [`${name}.webm`, `${name}_poster.jpg`, `${name}_thumb.jpg`]
  // A clip of 10 seconds has 150 frames, numbered 0000 to 0149.
  const count = seconds * framesPerSecond
  const still = await page.evaluate(([at, time]) => window.studio.poster(at, time), [index, seconds / 2] as const)
  save(poster, still.poster)
  save(thumb, still.thumb)
  const later = await drawLaterImages(page, clip, index)
  try {
    for (let frame = 0; frame < count; frame++) {
      const time = frame / framesPerSecond
      const picture = await page.evaluate(([at, now]) => window.studio.frame(at, now), [index, time] as const)
      // The four digits have to match the %04d pattern that ffmpeg reads below.
      save(`${String(frame).padStart(4, '0')}.jpg`, picture, frames)
    }
    // Encodes the video in two passes, which keeps the file small and moving animals sharp. A key frame each second
    // makes seeking fast.
    for (const pass of ['1', '2']) {
      // The first pass writes only its statistics, to the temporary folder, and discards the
      // video; the second reads them and writes the file. The bit rate is divided by the length,
      // so each clip comes to roughly 2900 kilobits: 290k for 10 seconds. A single thread and the
      // bitexact flags keep the output repeatable. A failing ffmpeg makes this call throw.
      execFileSync('ffmpeg', [
        '-v',
        'error',
        '-y',
        '-framerate',
        `${framesPerSecond}`,
        '-i',
        join(frames, '%04d.jpg'),
        '-c:v',
        'libvpx-vp9',
        '-b:v',
        `${Math.floor(2900 / seconds)}k`,
        '-g',
        `${framesPerSecond}`,
        '-pix_fmt',
        'yuv420p',
        '-threads',
        '1',
        '-fflags',
        '+bitexact',
        '-flags:v',
        '+bitexact',
        '-pass',
        pass,
        '-passlogfile',
        join(frames, 'pass'),
        ...(pass === '1' ? ['-f', 'null', '-'] : [join(folder, file)]),
      ])
    }
  } finally {
    // Removes the frames and the statistics, also when drawing or encoding has failed.
    rmSync(frames, { recursive: true })
  }
  // The size is known only now, after the second pass has finished the file.
  const { size } = statSync(join(folder, file))
  return {
    name,
    kind: 'video',
    ...detailsOf(clip),
    subjects: still.subjects,
    file,
    poster,
    thumb,
    later,
    bytes: size,
    seconds,
  }
}

/** Draws more still images of a video. They show moments after the poster, which is from the middle of the video. */
async function drawLaterImages(page: Page, { name, seconds }: Clip, index: number): Promise<string[]> {
  const files: string[] = []
  // For a clip of 10 seconds these are the moments 6.5 and 8. The files end in _2 and _3, and hold
  // the small version of the still.
  for (const part of [0.65, 0.8]) {
    const still = await page.evaluate(([at, time]) => window.studio.poster(at, time), [index, seconds * part] as const)
    const file = `${name}_${files.length + 2}.jpg`
    save(file, still.thumb)
    files.push(file)
  }
  return files
}

/**
 * Saves the parts as p1-1, p2-1 and so on. Each part is its own thumbnail, so only one file is
 * written for it.
 */
async function drawPanorama(page: Page): Promise<Picture[]> {
  const parts = await page.evaluate(() => window.studio.panoramaParts())
  return parts.map((part, index) => {
    const name = `p${index + 1}-1`
    const file = `${name}.jpg`
    const bytes = save(file, part.picture)
    return { name, kind: 'panorama part', ...detailsOf(panorama), subjects: part.subjects, file, thumb: file, bytes }
  })
}

/**
 * Lists every file that belongs to a manifest entry. The cleanup in draw compares old and new
 * files through it, so a new kind of file has to be added here, or outdated ones are left behind.
 */
function filesOf(picture: Picture): string[] {
  const files = [picture.file, picture.thumb]
  if (picture.kind === 'video') files.push(picture.poster, ...picture.later)
  if (picture.kind === 'photo' && picture.colorized) files.push(picture.colorized)
  return files
}

async function draw(): Promise<void> {
  // Has to be read before the manifest is overwritten at the end, since it tells which files the
  // last run produced.
  const previousFiles = readPictures().flatMap(filesOf)
  mkdirSync(folder, { recursive: true })
  // Serves this folder, so that the page can load the TypeScript modules. Reloading and file
  // watching are off, because a reload in the middle of a run would interrupt the drawing.
  const server = await createServer({
    configFile: false,
    root: fileURLToPath(new URL('.', import.meta.url)),
    cacheDir: join(tmpdir(), 'pictures-vite'),
    logLevel: 'error',
    server: { host: '127.0.0.1', port: 5390, hmr: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  })
  await server.listen()
  // Renders in software, so that the result doesn't depend on the graphics card.
  const browser = await chromium.launch({
    executablePath: browserOnPath(),
    args: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader'],
  })
  try {
    // Vite moves on to another port if this one is taken, so the address is read from the running
    // server.
    const address = server.resolvedUrls?.local[0]
    if (!address) throw new Error('The drawing page has no address')
    const page = await browser.newPage()
    await page.goto(`${address}studio.html`)
    // The page's script sets window.studio, and every drawing call needs it.
    await page.waitForFunction(() => 'studio' in window)
    const pictures: Picture[] = []
    // Pictures are drawn one after another, because they all share a single page. Their order here
    // is also the order in the manifest.
    for (const [index, shot] of photos.entries()) {
      pictures.push(await drawPhoto(page, shot, index))
      console.log(shot.name)
    }
    for (const [index, clip] of clips.entries()) {
      pictures.push(await drawVideo(page, clip, index))
      console.log(clip.name)
    }
    pictures.push(...(await drawPanorama(page)))
    // Cleaning up comes after all drawing, so an error on the way leaves the old manifest and the
    // files of removed pictures in place. If a photo is renamed, the files under its old name are
    // deleted here.
    const drawn = new Set(pictures.flatMap(filesOf))
    // Keeps files that weren't drawn, such as a video that was converted by hand.
    for (const file of previousFiles) if (!drawn.has(file)) rmSync(join(folder, file), { force: true })
    // Puts each picture on a line of its own, while the whole remains a valid JSON array.
    const lines = pictures.map(picture => JSON.stringify(picture)).join(',\n')
    writeFileSync(new URL('./manifest.json', import.meta.url), `[\n${lines}\n]\n`)
  } finally {
    // Runs after errors too. An open browser or server would otherwise keep the process alive.
    await browser.close()
    await server.close()
  }
}

await draw()
