/*
 * Loads the stored plug-in catalogue into the store, applies scan events to it and writes the list
 * back when it changes. The state in the store is the link between the two directions: events
 * become commands, and the writer watches the resulting state instead of the events. Storage
 * errors are logged and not passed on, so a broken or unwritable catalogue doesn't stop the
 * service from starting or scanning.
 */
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import { list, object } from '@quavella/qutils/codecs'
import { equals } from '@quavella/qutils/equals'
import { decodeWithExtraLogs, encodeJson } from '@quavella/qutils/json'
import { asyncListen } from '@quavella/qutils/streams'
import { distinctUntilChanged, map, type Observable, Subscription, skip } from 'rxjs'
import { PluginFxDefinition } from '../../fx_registry/FxDefinition.ts'
import { SetPluginFxDefinitionsCommand } from '../../fx_registry/FxRegistrySlice.ts'
import { type StorageApi, StorageKey } from '../../storage/StorageApi.ts'
import { PluginDescription } from '../state/PluginDescription.ts'
import type { PluginScanEvent } from '../state/PluginScanEvent.ts'
import {
  AddAudioPlugin,
  EndPluginScan,
  PluginScanState,
  RemoveAudioPlugin,
  SetAudioPlugins,
  UpdatePluginScanProgress,
} from './PluginScanState.ts'

const logger = new Logger('AudioPluginService', { scope: 'ACP' })
const catalogueKey = new StorageKey('audio_plugins')

/**
 * Keeps the catalogue of plug-ins on the device, and brings what scans find into it and into the effect registry. For
 * engines that load plug-ins: that of browsers never scans.
 */
export class AudioPluginService implements Service {
  private readonly scanEvents: Observable<PluginScanEvent>
  private readonly storage: StorageApi<string>
  private readonly subscriptions = new Subscription()

  constructor(scanEvents: Observable<PluginScanEvent>, storage: StorageApi<string>) {
    this.scanEvents = scanEvents
    this.storage = storage
  }

  async init(store: BaseStore): Promise<void> {
    // Loading has to finish before the two listeners start. Otherwise a plug-in found meanwhile
    // could be replaced by the stored list, and the loaded list would itself look like a change to
    // write.
    await store.perform(new SetAudioPlugins(await this.load()))
    this.subscriptions.add(asyncListen(this.scanEvents, (event) => handle(event, store)))
    // Status and progress live in the same state, so the stream is narrowed to the plug-ins and
    // compared by content; a progress event then causes no write. skip(1) drops the list that was
    // just loaded, which also leaves an unreadable text in place until a real change.
    const changes = store.stateStream(PluginScanState).pipe(
      map(({ plugins }) => plugins),
      distinctUntilChanged<readonly PluginDescription[]>(equals),
      skip(1),
    )
    this.subscriptions.add(asyncListen(changes, (plugins) => this.write(plugins)))
  }

  async dispose(): Promise<void> {
    // Ends both listeners, so later events and changes are ignored.
    this.subscriptions.unsubscribe()
  }

  private async load(): Promise<readonly PluginDescription[]> {
    try {
      const text = await this.storage.read(catalogueKey)
      // Nothing stored yet is a normal first start, so it isn't logged.
      if (text === undefined) return []
      // One entry that can't be read throws and so discards the whole list, not just itself.
      return list(object).read(decodeWithExtraLogs(text)).map(PluginDescription.fromJson)
    } catch (error) {
      logger.warn('Failed to load plugin cache', error)
      return []
    }
  }

  private async write(plugins: readonly PluginDescription[]): Promise<void> {
    try {
      // The whole list is written each time, so a failed write is made good by the next one that
      // succeeds.
      await this.storage.write(catalogueKey, encodeJson(plugins.map((plugin) => plugin.toJson())))
    } catch (error) {
      logger.warn('Failed to write plugin cache', error)
    }
  }
}

async function handle(event: PluginScanEvent, store: BaseStore): Promise<void> {
  switch (event.type) {
    case 'PluginDiscovered':
      return store.perform(new AddAudioPlugin(event.plugin))
    case 'PluginRemoved':
      return store.perform(new RemoveAudioPlugin(event.identifier))
    case 'PluginScanProgress':
      return store.perform(new UpdatePluginScanProgress(event.progress))
    case 'PluginScanComplete': {
      // The end of the scan is awaited before the state is read, so the effects come from the
      // catalogue as it stands afterwards.
      await store.perform(new EndPluginScan(event.failedFiles))
      const { plugins } = store.get(PluginScanState)
      // Filters the whole catalogue, not just this scan's finds, so effects known from before stay
      // on offer. Plug-ins found during a scan reach the registry here, at its end.
      const effects = plugins.filter(({ isEffect }) => isEffect)
      await store.perform(new SetPluginFxDefinitionsCommand(effects.map(PluginFxDefinition.of)))
    }
  }
}
