/*
 * Holds what the catalogues in the store have in common. Commands derived from `AddToView` carry
 * entries for one view, and the interpreter merges them into the `Views` of its state. `visitorOf`
 * reduces the root state to the user and their right to moderate; the invariant compares that
 * before and after a change and clears the views that the new visitor may not keep.
 */
import { Command } from '@quavella/freedux/Command'
import { type CommandType, Interpreter } from '@quavella/freedux/Interpreter'
import type { Invariant } from '@quavella/freedux/Invariant'
import { RootState } from '@quavella/freedux/RootState'
import type { SubStateType } from '@quavella/freedux/SubState'
import type { CatalogueView } from '@quavella/qv_api_client/contract/catalogue'
import { AuthorizationState } from '../authorization/AuthorizationSlice.ts'
import { UserState } from '../user/UserState.ts'
import type { Identified, Views } from './Views.ts'

interface CatalogueState<Entry extends Identified> {
  readonly views: Views<Entry>
  copy(changes: { views?: Views<Entry> }): this
}

/** The base of commands that add entries to a catalogue. */
export abstract class AddToView<Entry> extends Command {
  readonly view: CatalogueView
  readonly entries: readonly Entry[]

  constructor(view: CatalogueView, entries: readonly Entry[]) {
    super()
    this.view = view
    this.entries = entries
  }
}

export const catalogueInterpreter = <Entry extends Identified, State extends CatalogueState<Entry>>(
  type: SubStateType<State>,
  add: CommandType<AddToView<Entry>>,
): Interpreter<State> =>
  new Interpreter(RootState.lens(type)).on(add, ({ view, entries }, run) =>
    run.modifySlice((state) => state.copy({ views: state.views.add(view, entries) })),
  )

/** Who looks at the catalogues, and whether they also see what waits to be published. */
export function visitorOf(root: RootState): {
  readonly userId: number | undefined
  readonly moderates: boolean
} {
  const { user } = root.get(UserState)
  // The grant alone is not enough: user and permissions are changed by separate commands, so just
  // after a sign-out the old permissions can still be there.
  const isGranted = root.get(AuthorizationState).hasPermission('PENDING_AND_DELETED_CONTENT_VIEW')
  return { userId: user?.id, moderates: user !== undefined && isGranted }
}

/** What only one user may see goes with them, before anybody else is there. */
export class PrivateViewsInvariant<State extends CatalogueState<Identified>> implements Invariant {
  private readonly type: SubStateType<State>

  constructor(type: SubStateType<State>) {
    this.type = type
  }

  process(before: RootState, after: RootState): RootState {
    const [past, present] = [visitorOf(before), visitorOf(after)]
    const isSameUser = past.userId === present.userId
    if (isSameUser && past.moderates === present.moderates) return after
    // Read from `after`, so that what the change itself did to the catalogue is kept.
    const state = after.get(this.type)
    const views = state.views.clear('pending')
    // From user 1 to user 2 both "pending" and "user" are cleared; if user 1 merely gains or loses
    // the right to moderate, only "pending" is. The public view stays in either case.
    return after.set(this.type, state.copy({ views: isSameUser ? views : views.clear('user') }))
  }
}
