/** What the phone sees behind itself. Asks the user the first time; fails when they say no, or when there is none. */
export async function openRearCamera(): Promise<{ readonly picture: MediaStream; readonly close: () => void }> {
  if (!navigator.mediaDevices) throw new Error('This browser gives no camera')
  const picture = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } })
  return {
    picture,
    close: () => {
      for (const track of picture.getTracks()) track.stop()
    },
  }
}
