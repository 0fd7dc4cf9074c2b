/** `denied`: the user doesn't allow it. `missing`: there is no camera, or another app is using it. */
export type PhoneCameraFailure = 'denied' | 'missing'

/** Opens the phone's rear camera. Rejects with a `PhoneCameraFailure`. The phone may ask the user for permission. */
export async function startPhoneCameraStream(): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment', width: { ideal: 1280 } } })
  } catch (error) {
    throw (
      error instanceof DOMException && error.name === 'NotAllowedError' ? 'denied' : 'missing'
    ) satisfies PhoneCameraFailure
  }
}

export function stopPhoneCameraStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** Whether the phone will ask the user for permission before it opens the camera. */
export async function isPhoneCameraPermissionUndecided(): Promise<boolean> {
  const permission = await navigator.permissions?.query({ name: 'camera' as PermissionName }).catch(() => undefined)
  return permission?.state === 'prompt'
}

/** Calls `onGranted` when the user allows the camera in the phone's settings. Returns a function that stops this. */
export function watchPhoneCameraPermissionGrant(onGranted: () => void): () => void {
  const ended = new AbortController()
  // Not every browser can tell whether the user has allowed the camera. If it can't, `onGranted` is never called.
  navigator.permissions
    ?.query({ name: 'camera' as PermissionName })
    .then(permission =>
      permission.addEventListener('change', () => permission.state === 'granted' && onGranted(), {
        signal: ended.signal,
      }),
    )
    .catch(() => {})
  return () => ended.abort()
}

type FlashlightCapabilities = MediaTrackCapabilities & { readonly torch?: boolean }

export const hasPhoneFlashlight = (stream: MediaStream): boolean =>
  (stream.getVideoTracks()[0]?.getCapabilities?.() as FlashlightCapabilities | undefined)?.torch === true

export async function switchPhoneFlashlight(stream: MediaStream, isOn: boolean): Promise<void> {
  await stream.getVideoTracks()[0]?.applyConstraints({ advanced: [{ torch: isOn } as MediaTrackConstraintSet] })
}
