/** Those that are open, or about to be. */
const inUse = new Set<object>()

/**
 * Lets the page be heard also from an iPhone that is set to silent. Safari wants to be told that this is music, and
 * gives music no microphone.
 */
export function soundAsMusic(): void {
  const { audioSession } = navigator as { audioSession?: { type: string } }
  if (audioSession) audioSession.type = inUse.size > 0 ? 'auto' : 'playback'
}

/** Fails when the user refuses, or when there is none. */
export async function openMicrophone(audio: MediaTrackConstraints | true): Promise<MediaStream> {
  const wish = {}
  inUse.add(wish)
  soundAsMusic()
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio })
    inUse.add(stream)
    return stream
  } finally {
    inUse.delete(wish)
    soundAsMusic()
  }
}

export function closeMicrophone(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
  inUse.delete(stream)
  soundAsMusic()
}
