/** Asks the user for what the app may use of the device. */
export class PermissionService {
  requestMicrophonePermission(): Promise<boolean> {
    return requestPermission('microphone', { audio: true })
  }

  requestCameraPermission(): Promise<boolean> {
    return requestPermission('camera', { video: true })
  }
}

/** The browser asks only when somebody wants to use the device; one that was refused or is missing answers false. */
async function requestPermission(
  name: 'microphone' | 'camera',
  constraints: MediaStreamConstraints,
): Promise<boolean> {
  const { state } = await navigator.permissions.query({ name })
  if (state !== 'prompt') return state === 'granted'
  try {
    const stream = await navigator.mediaDevices.getUserMedia(constraints)
    for (const track of stream.getTracks()) track.stop()
    return true
  } catch {
    return false
  }
}
