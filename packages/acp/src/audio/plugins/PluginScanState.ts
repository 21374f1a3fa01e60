import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { clamp } from '@quavella/qutils/numbers'
import type { PluginDescription } from '../state/PluginDescription.ts'

/** The plug-ins of this device, and the scan that looks for them. */
export class PluginScanState extends data<{
  status: 'Idle' | 'Scanning'
  /** Scans begun so far. */
  scanCount: number
  /** From 0 to 1. */
  progress: number
  /** In the order in which they were found. */
  plugins: readonly PluginDescription[]
  /** What the last scan could not load. */
  failedFiles: readonly string[]
}>(SubState) {
  static readonly empty = new PluginScanState({
    status: 'Idle',
    scanCount: 0,
    progress: 0,
    plugins: [],
    failedFiles: [],
  })

  without(identifier: string): PluginScanState {
    return this.copy({ plugins: this.plugins.filter((plugin) => plugin.identifier !== identifier) })
  }
}

/** @public For devices that have plug-ins to look for. */
export class StartPluginScan extends Command {}
export class UpdatePluginScanProgress extends ValueCommand<number> {}
/** Carries the files that could not be loaded. */
export class EndPluginScan extends ValueCommand<readonly string[]> {}
/** Replaces what was known of the same plug-in. */
export class AddAudioPlugin extends ValueCommand<PluginDescription> {}
/** Carries the plug-in's identifier. */
export class RemoveAudioPlugin extends ValueCommand<string> {}
export class SetAudioPlugins extends ValueCommand<readonly PluginDescription[]> {}

export const pluginScanInterpreter = new Interpreter(RootState.lens(PluginScanState))
  .on(StartPluginScan, (_, run) =>
    run.modifySlice((state) =>
      state.copy({ status: 'Scanning', scanCount: state.scanCount + 1, progress: 0, failedFiles: [] }),
    ),
  )
  .on(UpdatePluginScanProgress, ({ value: progress }, run) =>
    run.modifySlice((state) => state.copy({ progress: clamp(progress, 0, 1) })),
  )
  .on(EndPluginScan, ({ value: failedFiles }, run) =>
    run.modifySlice((state) => state.copy({ status: 'Idle', progress: 1, failedFiles })),
  )
  .on(AddAudioPlugin, ({ value: plugin }, run) =>
    run.modifySlice((state) => {
      const { plugins } = state.without(plugin.identifier)
      return state.copy({ plugins: [...plugins, plugin] })
    }),
  )
  .on(RemoveAudioPlugin, ({ value: identifier }, run) =>
    run.modifySlice((state) => state.without(identifier)),
  )
  .on(SetAudioPlugins, ({ value: plugins }, run) => run.modifySlice((state) => state.copy({ plugins })))
