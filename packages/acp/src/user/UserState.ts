import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data, valueData } from '@quavella/qutils/data'

export class User extends valueData<{
  id: number
  username: string
  educational: boolean
  fullName: string
  shortName: string
  lastName: string
  profileIcon: string
  /** Milliseconds since the epoch. */
  created: number
  countryCode: string | undefined
  roles: readonly string[]
  /** Too young for some of what the service offers. */
  aadcRestricted: boolean
  activated: boolean | undefined
}>() {}

/** Who is signed in. The store is there before anybody is. */
export class UserState extends data<{ user?: User | undefined }>(SubState) {
  static readonly empty = new UserState({})
}

export class SetUser extends ValueCommand<User | undefined> {}

export class UserSlice extends Slice {
  override readonly subStates = [UserState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(UserState)).on(SetUser, ({ value: user }, run) =>
      run.setSlice(new UserState({ user })),
    ),
  ]
}
