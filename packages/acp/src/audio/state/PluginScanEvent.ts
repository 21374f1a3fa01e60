import type { PluginDescription } from './PluginDescription.ts'

/** What a scan for plug-ins tells while it runs. */
export type PluginScanEvent =
  | { readonly type: 'PluginDiscovered'; readonly plugin: PluginDescription }
  | { readonly type: 'PluginRemoved'; readonly identifier: string }
  /** From 0 to 1. */
  | { readonly type: 'PluginScanProgress'; readonly progress: number; readonly file?: string | undefined }
  | { readonly type: 'PluginScanComplete'; readonly failedFiles: readonly string[] }
