import { closeMicrophone, openMicrophone } from '@quavella/acp_platform/microphone'

/** Asks the user for what the app may use of the device. */
export class PermissionService {
  requestMicrophonePermission(): Promise<boolean> {
    return requestPermission('microphone', () => openMicrophone(true))
  }

  requestCameraPermission(): Promise<boolean> {
    return requestPermission('camera', () => navigator.mediaDevices.getUserMedia({ video: true }))
  }
}

/** The browser asks only when somebody wants to use the device; one that was refused or is missing answers false. */
async function requestPermission(
  name: 'microphone' | 'camera',
  open: () => Promise<MediaStream>,
): Promise<boolean> {
  const { state } = await navigator.permissions.query({ name })
  if (state !== 'prompt') return state === 'granted'
  try {
    closeMicrophone(await open())
    return true
  } catch {
    return false
  }
}
