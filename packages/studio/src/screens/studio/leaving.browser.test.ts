import { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { SilentAudioApi } from '@quavella/acp/testing/SilentAudioApi'
import { AblyRealtimeProvider } from '@quavella/acp_platform/AblyRealtimeProvider'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createAppSlices } from '../../services/createAppSlices.ts'
import { LoopOnboardingStateMachine } from '../../song/loop_onboarding/LoopOnboardingStateMachine.ts'
import { TakeKeeper } from '../../song/recording/TakeKeeper.ts'
import { LifecycleService } from '../../song/saving/LifecycleService.ts'
import { TransportService } from '../../song/transport/TransportService.ts'
import { connectForTest } from '../../testing/listening.ts'
import { OnboardingHints } from '../loop_onboarding/OnboardingHints.tsx'
import { type StudioNeeds, StudioSession } from '../studio_session/StudioSession.ts'

async function openPlatform() {
  const client = new HttpClient()
  // An address on this machine, so the test speaks to no outside service.
  const host = { endpoint: 'localhost', port: 1, tls: false }
  const platform = await AudioCreationPlatform.withDefaultSlices({
    client,
    provider: new AblyRealtimeProvider(host, client, () => undefined),
    permissionsPublicKey: '',
    storage: new MemoryStorage(),
    audioApi: new SilentAudioApi(),
    storageManagerFactory: new MemoryFiles(),
    appSlices: createAppSlices(),
  })
  // Registered as soon as the platform exists, so it is disposed of even when the test fails later
  // on.
  onTestFinished(() => platform.dispose())
  return platform
}

test('whoever leaves the studio leaves nothing behind that listens', async () => {
  const platform = await openPlatform()
  // Separate from the files that the platform was given; the take keeper and the session share
  // this one.
  const storageManagerFactory = new MemoryFiles()
  const preferences = new MemoryStorage<string>()
  const trackingService = { logEvent() {} }
  // Async because the real one is expected to give a promise; a mock so that its calls can be
  // counted.
  const refreshCollaborators = vi.fn(async () => {})
  // The cast lets a partial object pass: a service that is not listed here is undefined when the
  // session reaches for it, so a new need of the session has to be added by hand.
  const needs = {
    audioEngineService: platform,
    collaboratorService: { refreshCollaborators },
    errorReportingService: { reportException() {} },
    exportService: { cancelExport() {} },
    loopOnboardingStateMachine: new LoopOnboardingStateMachine({
      audioEngineService: platform,
      experimentationService: { getBool: () => true },
      preferences,
      trackingService,
    }),
    peakDataService: { generatePeakDataForProject() {} },
    snackBarService: { hideCurrentSnackBar() {} },
    storageManagerFactory,
    takeKeeper: new TakeKeeper({ audioEngineService: platform, storageManagerFactory }),
    trackingService,
    transportService: new TransportService(),
    wakelockService: { enable() {}, disable() {} },
  } as unknown as StudioNeeds
  // A router with an empty answer that never reports a change; `subscribe` still has to return a
  // function for unsubscribing.
  const router = { read: () => [], subscribe: () => () => {} }
  connectForTest(new LifecycleService(platform, { saveSnapshotInfoForLatestVersion() {} }, router))
  const session = new StudioSession(needs)
  // The spread copies the session's own fields, not the methods of its class, and a field of the
  // same name wins over the one in `needs`. The session therefore has to be built first.
  connectForTest(new OnboardingHints({ ...needs, ...session, openInvite: async () => {} }))
  connectForTest(session)
  // Polled because the call may come only after connecting has returned. It shows that the session
  // really went to work.
  await expect.poll(() => refreshCollaborators.mock.calls.length).toBe(1)
})
