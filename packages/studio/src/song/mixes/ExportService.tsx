/*
 * Brings a song's mix from the service to the device's share function, with a lasting message
 * meanwhile. A run waits until the song's uploads are through, asks for the state of the mix,
 * orders one unless it is ready, asks again until it is, then downloads and shares the file. Each
 * run has its own AbortController, whose signal ends the waits between questions. A new run first
 * aborts the one before, and only the latest may switch the exporting flag off.
 */
import { ResourceController } from '@quavella/acp/resources/ResourceSlice'
import { isRefusal } from '@quavella/qapirequest/ApiException'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { Logger } from '@quavella/qlogger/Logger'
import { pause } from '@quavella/qutils/pause'
import type { MixFormat } from '@quavella/qv_api_client/contract/journal'
import type { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import type { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import type { ShareService } from '../../app/device/ShareService.ts'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import { LoadIndicator } from '../../ui/controls/LoadIndicator.tsx'
import { ErrorClass } from '../../ui/error_reporting/ErrorClass.ts'
import { DynamicSizeSheet } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import type { AudioEngineService } from '../audio_engine/AudioEngineService.ts'
import styles from './Export.module.css'
import { Export } from './Export.tsx'
import { SetIsExporting } from './ExportState.ts'
import type { StreamClient } from './StreamClient.ts'

interface Needs {
  readonly audioEngineService: Pick<AudioEngineService, 'store' | 'getController'>
  readonly defaultSnapshotApi: Pick<DefaultSnapshotApi, 'orderLatestVersion'>
  readonly projectApi: Pick<ProjectApi, 'getProject1'>
  readonly shareService: ShareService
  readonly snackBarService: SnackBarService
  readonly streamClient: StreamClient
}

/** In milliseconds: how often to ask whether a mix is ready. */
const pollPeriod = 3000
/**
 * Shorter than the other, since it spaces a synchronous question and not a request.
 */
const sendingPollPeriod = 300

const logger = new Logger('ExportService')

/** Whether nobody works on a mix that isn't ready. */
const isGivenUp = (status: string | undefined): boolean =>
  status === 'none' || status === 'failed' || status === 'archived'

/** Hands a song's mix to other apps, one at a time. */
export class ExportService {
  private readonly needs: Needs
  /**
   * The controller of the latest run. It is replaced but not cleared, so that a run can tell by
   * identity whether a newer one has taken its place.
   */
  private running: AbortController | undefined

  constructor(needs: Needs) {
    this.needs = needs
  }

  showExportSheet(projectId: string): Promise<void> {
    // The sheet closes before the export begins, and its promise doesn't wait for the export,
    // which reports failures by itself.
    const choose = (close: () => void) => (format: MixFormat) => {
      close()
      void this.export(format, projectId)
    }
    return showModal(
      new DynamicSizeSheet<void>((close) => <Export onClose={close} onExport={choose(close)} />),
    )
  }

  /** An export that is cancelled shares nothing, and its message goes. */
  readonly cancelExport = (): void => this.running?.abort()

  private async export(format: MixFormat, projectId: string): Promise<void> {
    const { shareService, snackBarService } = this.needs
    // Must come before `running` is replaced, or it would abort the new run and leave the old one
    // going.
    this.cancelExport()
    const run = new AbortController()
    this.running = run
    await this.setExporting(true)
    const hideMessage = await this.showMessage(run)
    // On a cancel the message goes at once, though a request may still be under way. The `finally`
    // below then calls the same function again.
    run.signal.addEventListener('abort', hideMessage)
    try {
      const file = await this.scheduleAndDownloadMix(format, projectId, run.signal)
      // The cancel may have come while the file arrived. Sharing isn't awaited, so the message
      // goes without waiting for it to end.
      if (!run.signal.aborted) void shareService.shareXFiles([file])
    } catch (error) {
      const kind = ErrorClass.fromError(error)
      const message = kind === ErrorClass.generic ? t.organizer.exportFailed : kind.userFacingDescription
      // A cancelled run usually arrives here with an error too, which is no failure to show or
      // report.
      if (!run.signal.aborted) snackBarService.showSnackBarAndReportError(message, error)
    } finally {
      hideMessage()
    }
    // When run B has replaced run A, B has the flag for itself: A, ending later, would otherwise
    // switch it off while B is still at work.
    if (this.running === run) await this.setExporting(false)
  }

  private setExporting(isExporting: boolean): Promise<void> {
    return this.needs.audioEngineService.store.perform(new SetIsExporting(isExporting))
  }

  /**
   * Yields what takes the message away. The hide button does just that and the export goes on;
   * cancel aborts the run, and the listener in `export` hides the message.
   */
  private async showMessage(run: AbortController): Promise<() => void> {
    const hide = await this.needs.snackBarService.showLastingSnackBar(t.organizer.exportPreparing, {
      bottomMargin: 12,
      leading: (
        <span className={styles.spinner}>
          <LoadIndicator color="var(--text-base)" backgroundColor="transparent" />
        </span>
      ),
      trailing: (
        <>
          <AsyncTextButton onPress={() => hide()}>{t.organizer.hide}</AsyncTextButton>
          <AsyncTextButton onPress={() => run.abort()}>{t.organizer.cancel}</AsyncTextButton>
        </>
      ),
    })
    return hide
  }

  private async scheduleAndDownloadMix(
    format: MixFormat,
    projectId: string,
    signal: AbortSignal,
  ): Promise<File> {
    await this.waitForUploads(projectId, signal)
    // Whoever begins without a network is told so.
    const isInVain = (error: unknown) =>
      isRefusal(error) || ErrorClass.fromError(error) === ErrorClass.noNetwork
    // Only this first question gives up without a network. The later ones use the default,
    // `isRefusal`, and so outlast a lost connection.
    const status = await this.getMixStatus(projectId, signal, isInVain)
    if (status !== 'ready') await this.makeMix(projectId, status, signal)
    return this.needs.streamClient.downloadMix(format, projectId, signal)
  }

  /** What has just been sung is to be heard in the mix. */
  private async waitForUploads(projectId: string, signal: AbortSignal): Promise<void> {
    const resources = this.needs.audioEngineService.getController(ResourceController)
    while (resources.isSending(projectId)) await pauseUnlessCancelled(sendingPollPeriod, signal)
  }

  /** An order that the service refuses, or fails to carry out, is given once more. */
  private async makeMix(projectId: string, status: string | undefined, signal: AbortSignal): Promise<void> {
    try {
      await this.orderMix(projectId, status, signal)
    } catch (error) {
      // A cancel also ends the first attempt with an error, and must not lead to a second order.
      if (signal.aborted) throw error
      logger.warn(`The mix of ${projectId} is ordered once more`, error)
      await pauseUnlessCancelled(pollPeriod, signal)
      // The state is asked for anew because it decides what is ordered: if the mix has become
      // ready meanwhile, nothing is. An error of this second attempt goes on to `export`.
      await this.orderMix(projectId, await this.getMixStatus(projectId, signal), signal)
    }
  }

  /** Completes when the mix is ready. */
  private async orderMix(projectId: string, before: string | undefined, signal: AbortSignal): Promise<void> {
    const { defaultSnapshotApi, streamClient } = this.needs
    // Archived mixes are triggered, ready ones need nothing, and any other state, undefined
    // included, orders the latest version.
    if (before === 'archived') await streamClient.triggerMix(projectId)
    else if (before !== 'ready') await defaultSnapshotApi.orderLatestVersion(projectId)
    // Starts from the known state, so a ready mix costs no pause. From 'none' it goes: order,
    // pause, ask, and so on until 'ready'.
    for (let status = before; status !== 'ready'; ) {
      await pauseUnlessCancelled(pollPeriod, signal)
      status = await this.getMixStatus(projectId, signal)
      // Checked only for answers that follow the order, as `before` may well be 'none' or
      // 'failed'.
      if (isGivenUp(status)) throw new Error(`The mix was ordered, and is ${status}`)
    }
  }

  /** Asks until the service answers, or asking is in vain. */
  private async getMixStatus(
    projectId: string,
    signal: AbortSignal,
    isInVain: (error: unknown) => boolean = isRefusal,
  ): Promise<string | undefined> {
    // There is no limit to the attempts: an answer, an error that is in vain or a cancel ends
    // them. A missing status counts as an answer.
    while (true) {
      try {
        return (await this.needs.projectApi.getProject1(projectId, 'mixStatus')).mixStatus
      } catch (error) {
        if (isInVain(error)) throw error
        logger.warn(`Nothing was heard of the mix of ${projectId}`, error)
      }
      await pauseUnlessCancelled(pollPeriod, signal)
    }
  }
}

/**
 * Throws after a cancel, which is how the polling loops are left.
 */
async function pauseUnlessCancelled(milliseconds: number, signal: AbortSignal): Promise<void> {
  await pause(milliseconds, signal)
  if (signal.aborted) throw new CanceledError()
}
