import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import { findChromium } from './scripts/chromium.ts'
import { microphoneArguments } from './scripts/fakeMicrophone.ts'

const inChromium = '**/*.browser.test.{ts,tsx}'
const aboutSources = 'scripts/rooms.test.ts'

/** For one thing to happen. Other work may keep the machine busy. */
const timeout = 1000 * Number(process.env.QUAVELLA_PATIENCE ?? 60)
const patience = { testTimeout: 400_000, hookTimeout: 240_000, expect: { poll: { timeout } } }

/** Begins with the longest file, so that the others end beside it. Otherwise larger ones come first. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isShorter = ({ moduleId }: TestSpecification) => Number(!moduleId.includes('everyBrowser'))
    return (await super.sort(files)).sort((one, other) => isShorter(one) - isShorter(other))
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    // What the code logs is shown for tests that fail.
    silent: 'passed-only',
    projects: [
      {
        test: {
          ...patience,
          name: 'node',
          sequence: { groupOrder: 0 },
          include: ['packages/*/src/**/*.test.ts', aboutSources],
          exclude: [inChromium],
          benchmark: { include: ['packages/*/src/**/*.bench.ts'], exclude: ['**/*.browser.bench.ts'] },
          // Node runs the sources as they stand, as it does in the service.
          experimental: { viteModuleRunner: false },
        },
      },
      {
        test: {
          ...patience,
          name: 'app',
          // Each has browsers and a service that make sounds at the same time.
          maxWorkers: 4,
          sequence: { groupOrder: 2 },
          include: ['scripts/**/*.test.ts'],
          exclude: [aboutSources],
          benchmark: { include: ['scripts/*.bench.ts'] },
          globalSetup: 'scripts/testing/buildForTests.ts',
          experimental: { viteModuleRunner: false },
        },
      },
      {
        // All parts at once: one that is used for the first time would reload the page in the middle of a test.
        optimizeDeps: {
          include: [
            '@base-ui/react/*',
            '@wasm-audio-decoders/flac',
            '@wasm-audio-decoders/ogg-vorbis',
            'mpg123-decoder',
            'opus-decoder',
          ],
        },
        test: {
          ...patience,
          name: 'chromium',
          // Pages that are tested side by side take the focus from each other.
          retry: 2,
          sequence: { groupOrder: 1 },
          include: [inChromium],
          setupFiles: ['packages/studio/src/testing/loadStyles.ts'],
          benchmark: { include: ['**/*.browser.bench.ts'] },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              // Without it, what never happens takes all the time of its test.
              actionTimeout: timeout,
              launchOptions: {
                executablePath: findChromium() ?? 'chromium',
                args: microphoneArguments(),
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
})
