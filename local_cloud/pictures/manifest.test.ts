/*
 * Compares the manifest with the files in the pictures folder. Sizes must match the recorded ones
 * and stay below limits that depend on the kind of picture, and the boxes around animals must stay
 * within the image.
 */
import { readdirSync, statSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { picturesFolder, readPictures } from './manifest'

/**
 * Read while the tests are being collected, because `test.each` needs the list by then.
 */
const pictures = readPictures()
const sizeOf = (file: string) => statSync(new URL(file, picturesFolder)).size

describe('the photos and videos of the local cloud', () => {
  test.each(pictures)('include all files of $name, each of them small', picture => {
    expect(sizeOf(picture.file)).toBe(picture.bytes)
    expect(picture.bytes).toBeLessThan(picture.kind === 'video' ? 400_000 : 110_000)
    expect(sizeOf(picture.thumb)).toBeLessThan(picture.kind === 'panorama part' ? 30_000 : 16_000)
  })

  test('are small in total', () => {
    // Counts the whole folder, also files that no manifest entry names.
    const sum = readdirSync(picturesFolder).reduce((bytes, file) => bytes + sizeOf(file), 0)
    expect(sum).toBeLessThan(9_500_000)
  })

  test('have boxes around animals that lie within the image', () => {
    for (const { name, subjects } of pictures) {
      for (const { x, y, width, height } of subjects.flatMap(subject => subject.each)) {
        expect(Math.min(x, y, width, height), name).toBeGreaterThanOrEqual(0)
        expect(Math.max(x + width, y + height), name).toBeLessThanOrEqual(1.001)
      }
    }
  })
})
