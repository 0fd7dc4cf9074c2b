const longestPx = 2048
const quality = 0.85

/**
 * A photo of the phone as others may have it: a photo's file also says where and when it was taken, and by which phone.
 * Large ones shrink to what a screen shows, a tenth of the bytes. Fails for what the browser can't show.
 */
export async function redrawPhoto(photo: File): Promise<File> {
  const image = new Image()
  image.src = URL.createObjectURL(photo)
  try {
    await image.decode()
    const scale = Math.min(1, longestPx / Math.max(image.naturalWidth, image.naturalHeight))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(image.naturalWidth * scale)
    canvas.height = Math.round(image.naturalHeight * scale)
    const drawing = canvas.getContext('2d')
    if (!drawing) throw new Error('The browser gives no canvas')
    // What can be seen through would turn black.
    drawing.fillStyle = '#fff'
    drawing.fillRect(0, 0, canvas.width, canvas.height)
    drawing.imageSmoothingQuality = 'high'
    drawing.drawImage(image, 0, 0, canvas.width, canvas.height)
    const drawn = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', quality))
    if (!drawn) throw new Error('The photo can’t be written')
    return new File([drawn], photo.name.replace(/(\.\w+)?$/, '.jpg'), { type: drawn.type })
  } finally {
    URL.revokeObjectURL(image.src)
  }
}
