/*
 * Watches the sync state of the store and turns failures into dialogs and snack bars. Two
 * subscriptions share the work. One runs a loop that shows dialogs for refused edits, deleted
 * projects and projects that do not open, then clears the failure, retries or leaves for the start
 * page. The other only reports, after a delay, that edits are waiting or have been saved again.
 */
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetSaveFailure, SyncState } from '@quavella/acp/sync/SyncState'
import type { BaseStore } from '@quavella/freedux/Store'
import { debounceTime, distinctUntilChanged, filter, map, skip, startWith } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import { Button } from '../../mechanisms/controls/Button.tsx'
import { ErrorClass } from '../../mechanisms/error_reporting/ErrorClass.ts'
import { CtaDialog } from '../../mechanisms/modal/Modal.ts'
import { showModal } from '../../mechanisms/modal/showModal.ts'
import type { Router } from '../../mechanisms/router/Router.ts'
import type { SnackBarService } from '../../mechanisms/snack_bar/SnackBarService.tsx'

interface Needs {
  readonly baseStore: BaseStore
  readonly router: Pick<Router, 'go'>
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar'>
}

/** In milliseconds. A short break in the connection is nobody's concern. */
const patience = 3000

/** Tells the user, wherever they are, that a project does not open or that its edits are not saved. */
export class SyncFailureService {
  private readonly needs: Needs
  private isTelling = false
  /**
   * Compared by identity, so the same failure object is not told twice, while a new one, even for
   * the same project, is.
   */
  private toldLoadFailure: SyncState['loadFailure']

  /**
   * The snack bar speaks only when a state has lasted for `patience`. Edits that wait for one
   * second and then go through leave undefined as the settled value, which equals the starting
   * value, so nothing is said. If they wait for five seconds, the user hears of it after three,
   * and of the saving three seconds after it happened. `startWith` gives the comparison its first
   * value and `skip(1)` keeps that value from being announced.
   */
  constructor(needs: Needs) {
    this.needs = needs
    const states = needs.baseStore.stateStream(SyncState)
    states.subscribe(() => void this.tell())
    states
      .pipe(
        map(({ saveFailure }) => saveFailure?.edits),
        filter((edits) => edits === undefined || edits === 'waiting'),
        debounceTime(patience),
        startWith(undefined),
        distinctUntilChanged(),
        skip(1),
      )
      .subscribe((edits) => {
        const message = edits ? t.common.changesWaiting : t.common.changesSaved
        void needs.snackBarService.showSnackBar(message, { duration: 5000 })
      })
  }

  /** One after the other, each until the user has read it. */
  private async tell(): Promise<void> {
    // The store may change while a dialog is open. Such a call can return at once, because the
    // running loop reads the state afresh before it stops.
    if (this.isTelling) return
    this.isTelling = true
    while (await this.tellNext());
    this.isTelling = false
  }

  /** Whether there was something to tell. */
  private async tellNext(): Promise<boolean> {
    const { baseStore } = this.needs
    // The stream is kept, not just its value, so that the state can be read again after the dialog
    // has closed.
    const states = baseStore.stateStream(SyncState)
    const { saveFailure, loadFailure } = states.value
    // Waiting edits are left to the snack bar. Other save failures come before a load failure.
    if (saveFailure && saveFailure.edits !== 'waiting') {
      const isDeleted = saveFailure.edits === 'dropped'
      // That it has been closed goes without saying.
      if (isDeleted) this.toldLoadFailure = loadFailure
      await showNotice(isDeleted ? t.common.projectDeleted : t.common.changeRefused)
      // There may be a newer one.
      if (states.value.saveFailure === saveFailure) await baseStore.perform(new SetSaveFailure(undefined))
      // With a load failure there is no open project to stay in, and the loop will not ask about
      // it, since it was marked as told above.
      if (isDeleted && loadFailure) await this.needs.router.go('/')
      return true
    }
    if (!loadFailure || loadFailure === this.toldLoadFailure) return false
    // Marked before the question is put, so the next round of the loop does not ask again about
    // the same failure.
    this.toldLoadFailure = loadFailure
    if (await askWhetherToRetry(loadFailure.error)) {
      await baseStore.perform(new LoadProject(loadFailure.projectId), 'persist')
    } else await this.needs.router.go('/')
    return true
  }
}

/**
 * Settles when the dialog closes, which is what makes `tell` wait between messages.
 */
const showNotice = (message: string) =>
  showModal(
    new CtaDialog({
      title: message,
      content: () => undefined,
      actions: (close) => (
        <Button primary onPress={() => close()}>
          {t.organizer.ok}
        </Button>
      ),
    }),
  )

/**
 * True asks for another try. Any other answer makes `tellNext` go to the start page.
 */
const askWhetherToRetry = (error: unknown) =>
  showModal(
    new CtaDialog<boolean>({
      title: t.common.projectNotOpened,
      content: () => ErrorClass.fromError(error).userFacingDescription,
      actions: (close) => (
        <>
          <Button onPress={() => close(false)}>{t.common.goToProjects}</Button>
          <Button primary onPress={() => close(true)}>
            {t.common.retry}
          </Button>
        </>
      ),
    }),
    { isPersistent: true },
  )
