/** `denied`: its user doesn't allow it. `missing`: there is none, or another program has it. */
export type CameraRefusal = 'denied' | 'missing'

/** The picture of the camera at the phone's back. Fails with a `CameraRefusal`. The phone may ask its user. */
export async function openPhoneCamera(): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment', width: { ideal: 1280 } } })
  } catch (error) {
    throw (
      error instanceof DOMException && error.name === 'NotAllowedError' ? 'denied' : 'missing'
    ) satisfies CameraRefusal
  }
}

export function closePhoneCamera(picture: MediaStream): void {
  for (const track of picture.getTracks()) track.stop()
}

/** Whether the phone will ask its user before it opens the camera. */
export async function willAskForCamera(): Promise<boolean> {
  const permission = await navigator.permissions?.query({ name: 'camera' as PermissionName }).catch(() => undefined)
  return permission?.state === 'prompt'
}

/** Calls when the user allows the camera later, in the phone's own settings. Ends with the function that it gives. */
export function whenCameraIsAllowed(act: () => void): () => void {
  const ended = new AbortController()
  // Not every browser knows this question.
  navigator.permissions
    ?.query({ name: 'camera' as PermissionName })
    .then(permission =>
      permission.addEventListener('change', () => permission.state === 'granted' && act(), { signal: ended.signal }),
    )
    .catch(() => {})
  return () => ended.abort()
}

type Light = MediaTrackCapabilities & { readonly torch?: boolean }

export const hasLight = (picture: MediaStream): boolean =>
  (picture.getVideoTracks()[0]?.getCapabilities?.() as Light | undefined)?.torch === true

export async function switchLight(picture: MediaStream, isOn: boolean): Promise<void> {
  await picture.getVideoTracks()[0]?.applyConstraints({ advanced: [{ torch: isOn } as MediaTrackConstraintSet] })
}
