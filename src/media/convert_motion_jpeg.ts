import {
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  getFirstEncodableAudioCodec,
  getFirstEncodableVideoCodec,
  Mp4OutputFormat,
  Output,
  type OutputFormat,
  QUALITY_HIGH,
  VideoSample,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny'
import { AppFailure } from '../kernel/failure'
import type { AudioFormat, ParsedMotionJpegVideo } from './motion_jpeg'

/**
 * The minimum size of a valid video. If the result is smaller, encoding has failed, even if the encoder reports
 * success.
 */
const leastBytes = 500

type VideoFile = Output<OutputFormat, BufferTarget>

async function startFile() {
  const codec = await getFirstEncodableVideoCodec(['avc', 'vp9', 'vp8'])
  if (!codec) throw new AppFailure('unexpected', 'This browser makes no videos')
  const format = codec === 'avc' ? new Mp4OutputFormat({ fastStart: 'in-memory' }) : new WebMOutputFormat()
  const file: VideoFile = new Output({ format, target: new BufferTarget() })
  return { codec, file }
}

function toBlob({ format, target: { buffer } }: VideoFile): Blob {
  if (!buffer || buffer.byteLength < leastBytes) {
    throw new AppFailure('unexpected', `The converter made ${buffer?.byteLength ?? 0} bytes`)
  }
  return new Blob([buffer], { type: format.mimeType })
}

/** Converts a parsed Motion JPEG video into a format that this browser can encode, and therefore also play. */
export async function convertMotionJpegVideo(
  video: ParsedMotionJpegVideo,
  onProgress: (done: number) => void,
  signal: AbortSignal,
): Promise<Blob> {
  const { codec, file } = await startFile()
  const imageSource = new VideoSampleSource({ codec, quality: QUALITY_HIGH })
  file.addVideoTrack(imageSource)
  const addSound = video.sound && (await addSoundTrack(file, video.sound))
  // Video encoders need an even width and height.
  const [width, height] = [video.width - (video.width % 2), video.height - (video.height % 2)]
  const duration = 1 / video.picturesPerSecond
  let imageCount = 0
  try {
    await file.start()
    for (const [index, part] of video.parts.entries()) {
      signal.throwIfAborted()
      if ('sound' in part) {
        await addSound?.(part.sound)
        continue
      }
      const timestamp = imageCount++ * duration
      // An empty image repeats the previous one.
      if (part.picture.length === 0) continue
      const jpeg = new Blob([part.picture], { type: 'image/jpeg' })
      // The last image may be incomplete if the camera's battery died.
      const bitmap = await createImageBitmap(jpeg, 0, 0, width, height).catch(() => undefined)
      if (!bitmap) continue
      const sample = new VideoSample(bitmap, { timestamp, duration })
      await imageSource.add(sample)
      sample.close()
      bitmap.close()
      onProgress((index + 1) / video.parts.length)
    }
    await file.finalize()
    return toBlob(file)
  } catch (error) {
    await file.cancel()
    throw error
  }
}

/** Returns a function that adds sound. Undefined if the browser can't encode any: then the video is silent. */
async function addSoundTrack(
  file: VideoFile,
  { channels: numberOfChannels, samplesPerSecond: sampleRate, format }: AudioFormat,
): Promise<((bytes: Uint8Array<ArrayBuffer>) => Promise<void>) | undefined> {
  const candidates = file.format.getSupportedAudioCodecs().filter(codec => codec === 'aac' || codec === 'opus')
  const codec = await getFirstEncodableAudioCodec(candidates, { numberOfChannels, sampleRate })
  if (!codec) return undefined
  const source = new AudioSampleSource({ codec, quality: QUALITY_HIGH })
  file.addAudioTrack(source)
  const sampleBytes = numberOfChannels * (format === 'u8' ? 1 : 2)
  let addedSampleCount = 0
  return async bytes => {
    const count = Math.floor(bytes.length / sampleBytes)
    if (count === 0) return
    const data = bytes.slice(0, count * sampleBytes)
    const sample = new AudioSample({
      data,
      format,
      numberOfChannels,
      sampleRate,
      timestamp: addedSampleCount / sampleRate,
    })
    addedSampleCount += count
    await source.add(sample)
    sample.close()
  }
}
