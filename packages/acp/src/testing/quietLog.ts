import { Log } from '@quavella/qlogger/Log'

// Much of what tests try at random cannot be done: the log would tell of nothing else.
Log.log = () => {}
