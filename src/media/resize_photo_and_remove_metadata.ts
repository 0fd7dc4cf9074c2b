const longestPx = 2048
const quality = 0.85

/**
 * Removes metadata such as location and phone model from a photo, and reduces its size, so that it can be shared.
 * Rejects if the browser can't display the photo.
 */
export async function resizePhotoAndRemoveMetadata(photo: File): Promise<File> {
  const image = new Image()
  image.src = URL.createObjectURL(photo)
  try {
    await image.decode()
    const scale = Math.min(1, longestPx / Math.max(image.naturalWidth, image.naturalHeight))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(image.naturalWidth * scale)
    canvas.height = Math.round(image.naturalHeight * scale)
    const context = canvas.getContext('2d')
    if (!context) throw new Error('The browser gives no canvas')
    // Start with a white background. Otherwise transparent areas would become black.
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.imageSmoothingQuality = 'high'
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    const jpeg = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', quality))
    if (!jpeg) throw new Error('The photo can’t be written')
    return new File([jpeg], photo.name.replace(/(\.\w+)?$/, '.jpg'), { type: jpeg.type })
  } finally {
    URL.revokeObjectURL(image.src)
  }
}
