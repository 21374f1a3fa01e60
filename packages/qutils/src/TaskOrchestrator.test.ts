/*
 * Checks how TaskOrchestrator orders, limits, retries, aborts and stops tasks, on a fake clock
 * that moves only when a test moves it. Where order or aborts matter, tasks stay open until the
 * test ends them, and the test compares which have started and what their callers received. Where
 * delays matter, tasks fail by themselves and their starting times are compared. Answers arrive
 * through promises, so a test has to let these run before it looks.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type OrchestratorTask, TaskAbortedException, type TaskResult } from './OrchestratorTask.ts'
import type { RunOptions } from './RunnableTask.ts'
import { TaskOrchestrator } from './TaskOrchestrator.ts'
import { DefaultTaskRetry, ForeverTaskRetry, NoTaskRetry, type TaskRetry } from './TaskRetry.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Moving the clock by nothing still lets pending promise callbacks run, but no retry delay elapses
 * meanwhile.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

/** A task that ends when the test says so, or fails its abort check as soon as it is asked to abort. */
class ManualTask implements OrchestratorTask<string> {
  readonly id: string
  readonly tags: Record<string, string>
  runs = 0
  private ending = Promise.withResolvers<string>()
  private checkAbort = () => {}

  constructor(id: string, project = 'p') {
    this.id = id
    this.tags = { project }
  }

  run(checkAbort: () => void): Promise<string> {
    this.runs++
    this.checkAbort = checkAbort
    this.ending = Promise.withResolvers<string>()
    return this.ending.promise
  }

  async finish(value = `${this.id} done`): Promise<void> {
    this.ending.resolve(value)
    await settle()
  }

  onAbort(): void {
    // An abort shows as a throw from checkAbort, which becomes the task's own failure. If nothing
    // is thrown, the task stays open.
    try {
      this.checkAbort()
    } catch (error) {
      this.ending.reject(error)
    }
  }
}

/** Runs a task and notes what its caller receives. */
function submit(
  orchestrator: TaskOrchestrator,
  task: OrchestratorTask<string>,
  options: RunOptions<string> = {},
) {
  // An absent answer means that the caller still waits. A task that gave nothing is noted as
  // 'none', so the two can be told apart.
  const caller: { answer?: unknown } = {}
  orchestrator.run(task, options).then(
    (value) => {
      caller.answer = value ?? 'none'
    },
    (error) => {
      caller.answer = error
    },
  )
  return caller
}

/**
 * Lists the tasks that were ever started, ended ones too, in the order of the array given, not of
 * their start.
 */
const running = (tasks: ManualTask[]) => tasks.filter(({ runs }) => runs > 0).map(({ id }) => id)
const aborted = expect.any(TaskAbortedException)

describe('order', () => {
  test('as many as allowed run at once; each completion starts the next in order of submission', async () => {
    const orchestrator = new TaskOrchestrator(3)
    const tasks = ['a', 'b', 'c', 'd', 'e'].map((id) => new ManualTask(id))
    const callers = tasks.map((task) => submit(orchestrator, task))
    await settle()
    expect(running(tasks)).toEqual(['a', 'b', 'c'])
    await tasks[1]?.finish()
    expect(running(tasks)).toEqual(['a', 'b', 'c', 'd'])
    expect(callers[1]?.answer).toBe('b done')
    expect(orchestrator.isTaskQueued('e')).toBe(true)
    expect(orchestrator.isTaskRunning('b')).toBe(false)
  })

  test('high priority overtakes waiting tasks of normal priority, not those of its own', async () => {
    const orchestrator = new TaskOrchestrator(1)
    const busy = new ManualTask('busy')
    const order: string[] = []
    submit(orchestrator, busy)
    // The only place is taken, so all four wait. high 1 goes in at index 0, before normal 1; high
    // 2 goes in before the first normal task too, now at index 1.
    for (const id of ['normal 1', 'normal 2', 'high 1', 'high 2']) {
      const priority = id.startsWith('high') ? 'high' : 'normal'
      orchestrator.run({ id, run: () => order.push(id) }, { priority })
    }
    await settle()
    await busy.finish()
    expect(order).toEqual(['high 1', 'high 2', 'normal 1', 'normal 2'])
  })

  test('a task whose id is running does not hold back the tasks behind it', async () => {
    const orchestrator = new TaskOrchestrator(2)
    const [a, b] = [new ManualTask('a'), new ManualTask('b')]
    const [again, c] = [new ManualTask('a'), new ManualTask('c')]
    for (const task of [a, b, again, c]) submit(orchestrator, task)
    await settle()
    // A place is free now and the second task with id a is first in line, but that id is still
    // running, so c is taken instead.
    await b.finish()
    expect([again.runs, c.runs]).toEqual([0, 1])
    await a.finish()
    expect(again.runs).toBe(1)
  })
})

describe('a task whose id is already there', () => {
  // The limit of 2 leaves a place free, so only the shared id can hold the second task back. With
  // replace, the first is aborted without an exception, hence 'none', and its end lets the second
  // run.
  test.each([
    ['ignore', { first: undefined, second: 'none' }, 0],
    ['replace', { first: 'none', second: undefined }, 1],
    ['enqueue', { first: undefined, second: undefined }, 0],
  ] as const)('running, policy %s', async (ifAlreadyInProgress, answers, runs) => {
    const orchestrator = new TaskOrchestrator(2, { ifAlreadyInProgress })
    const [first, second] = [new ManualTask('same'), new ManualTask('same')]
    const callers = { first: submit(orchestrator, first), second: submit(orchestrator, second) }
    await settle()
    expect({ first: callers.first.answer, second: callers.second.answer }).toEqual(answers)
    expect(second.runs).toBe(runs)
  })

  // The id waits behind a busy task here, so the policy of the request decides, not that of the
  // orchestrator. Answers are compared while busy still runs: 'none' marks a dropped task,
  // undefined one that still waits.
  test.each([
    ['ignore', [undefined, 'none'], ['first']],
    ['replace', ['none', undefined], ['second']],
    ['enqueue', [undefined, undefined], ['first', 'second']],
  ] as const)('waiting, policy %s', async (ifAlreadyInQueue, answers, order) => {
    const orchestrator = new TaskOrchestrator(1)
    const busy = new ManualTask('busy')
    const started: string[] = []
    const same = (name: string) => ({ id: 'same', run: async () => `${started.push(name)}` })
    submit(orchestrator, busy)
    const callers = [
      submit(orchestrator, same('first')),
      submit(orchestrator, same('second'), { ifAlreadyInQueue }),
    ]
    await settle()
    expect(callers.map(({ answer }) => answer)).toEqual(answers)
    await busy.finish()
    expect(started).toEqual(order)
  })
})

describe('retries', () => {
  const failing = () => {
    const starts: number[] = []
    const begin = Date.now()
    const run = async (): Promise<string> => {
      starts.push(Date.now() - begin)
      throw new Error(`failure ${starts.length}`)
    }
    return { starts, task: { id: 'failing', run } }
  }

  test('come after growing delays; the caller receives the last error', async () => {
    const { starts, task } = failing()
    const reports: [TaskResult<string>['kind'], boolean][] = []
    const caller = submit(new TaskOrchestrator(1), task, {
      retry: new DefaultTaskRetry(),
      afterTask: (result, retry) => reports.push([result.kind, retry !== undefined]),
    })
    await vi.runAllTimersAsync()
    // Delays of 100, 150 and 225 add up to these starts. The fourth failure meets attempt 4, above
    // the 3 retries allowed, so its error reaches the caller.
    expect(starts).toEqual([0, 100, 250, 475])
    expect(caller.answer).toEqual(new Error('failure 4'))
    expect(reports).toEqual([
      ['failed', true],
      ['failed', true],
      ['failed', true],
      ['failed', false],
    ])
  })

  test('are none with NoTaskRetry, and without end with ForeverTaskRetry', async () => {
    const [once, forever] = [failing(), failing()]
    submit(new TaskOrchestrator(1), once.task, { retry: new NoTaskRetry() })
    submit(new TaskOrchestrator(1), forever.task, {
      retry: new ForeverTaskRetry({ delay: 500, maxDelay: 1000 }),
    })
    // Each failure sets a new timer, so running all timers would find no end. Delays go 500, 750,
    // then 1000 for good: starts at 0 and 500, then 99 more from 1250 to 99,250, make 101.
    await vi.advanceTimersByTimeAsync(100_000)
    expect(once.starts).toEqual([0])
    expect(forever.starts.slice(0, 5)).toEqual([0, 500, 1250, 2250, 3250])
    expect(forever.starts).toHaveLength(101)
  })

  test('the delay grows by half, in whole milliseconds, up to its maximum', () => {
    const delays: number[] = []
    // The chain of next ignores the number of retries, so it can be followed past the 3 that
    // retryFor would grant. Fractions are cut off: 225 gives 337. After 8614 would come 12,921,
    // which is held at 10,000.
    for (let retry: TaskRetry = new DefaultTaskRetry(); delays.length < 14; retry = retry.next) {
      delays.push(retry.delay)
    }
    expect(delays).toEqual([100, 150, 225, 337, 505, 757, 1135, 1702, 2553, 3829, 5743, 8614, 10_000, 10_000])
  })

  test('a completed task whose result could not be taken over counts as failed, and runs again', async () => {
    const afterTask = vi.fn((result: TaskResult<string>) => {
      // The mock counts a call before it runs this function, so only the first report throws. The
      // orchestrator then reports the same run as failed, and that failure earns the retry.
      if (result.kind === 'completed' && afterTask.mock.calls.length === 1) throw new Error('disk full')
    })
    const task = { id: 'download', run: vi.fn(async () => 'data') }
    const caller = submit(new TaskOrchestrator(1), task, { afterTask, retry: new DefaultTaskRetry() })
    await vi.runAllTimersAsync()
    expect(task.run).toHaveBeenCalledTimes(2)
    expect(afterTask.mock.calls.map(([{ kind }]) => kind)).toEqual(['completed', 'failed', 'completed'])
    expect(caller.answer).toBe('data')
  })
})

describe('aborting', () => {
  /** One task of each state: running, waiting, and failed with a retry ahead. */
  async function threeStates() {
    const orchestrator = new TaskOrchestrator(1)
    const reports: string[] = []
    const retrying = submit(
      orchestrator,
      { id: 'retrying', tags: { project: 'p' }, run: () => Promise.reject(new Error('offline')) },
      {
        retry: new ForeverTaskRetry({ delay: 500, maxDelay: 500 }),
        afterTask: ({ kind }) => reports.push(kind),
      },
    )
    // The first task has to fail before the next is submitted: its retry is then 500 ms ahead, and
    // the only place is free for the task that is to run.
    await settle()
    const running = submit(orchestrator, new ManualTask('running'))
    const waiting = submit(orchestrator, new ManualTask('waiting'), { priority: 'high' })
    await settle()
    return { orchestrator, reports, callers: { running, waiting, retrying } }
  }

  // Aborts by id or project give a waiting caller nothing, while abortAll gives it an exception;
  // stop gives nothing to running and waiting callers alike. A task between retries ends with the
  // exception in each case.
  test.each<[string, (orchestrator: TaskOrchestrator) => Promise<unknown>, object]>([
    [
      'by id',
      (orchestrator) => Promise.all(['retrying', 'waiting', 'running'].map((id) => orchestrator.abort(id))),
      { running: aborted, waiting: 'none', retrying: aborted },
    ],
    [
      'by project',
      (orchestrator) => orchestrator.abortByTag('p'),
      { running: aborted, waiting: 'none', retrying: aborted },
    ],
    [
      'all',
      (orchestrator) => orchestrator.abortAll(),
      { running: aborted, waiting: aborted, retrying: aborted },
    ],
    [
      'for good',
      (orchestrator) => orchestrator.stop(),
      { running: 'none', waiting: 'none', retrying: aborted },
    ],
  ])('%s answers the callers', async (_, abort, answers) => {
    const { orchestrator, callers, reports } = await threeStates()
    const { running, waiting, retrying } = callers
    expect(orchestrator.taskMetadata('waiting')).toEqual({ priority: 'high', tags: { project: 'p' } })
    expect(orchestrator.taskMetadata('retrying')?.priority).toBe('normal')
    await abort(orchestrator)
    // Had the retry's timer survived the abort, it would fire here and add another 'failed' to the
    // reports.
    await vi.runAllTimersAsync()
    expect({ running: running.answer, waiting: waiting.answer, retrying: retrying.answer }).toEqual(answers)
    expect(reports).toEqual(['failed', 'aborted'])
    expect(orchestrator.taskMetadata('retrying')).toBeUndefined()
  })

  test('by id tells whether a task ran or waited', async () => {
    const { orchestrator } = await threeStates()
    expect(await orchestrator.abort('waiting')).toBe(true)
    expect(await orchestrator.abort('running')).toBe(true)
    expect(await orchestrator.abort('unknown')).toBe(false)
  })

  test('by project leaves the others alone', async () => {
    const orchestrator = new TaskOrchestrator(2)
    const [ours, theirs] = [new ManualTask('ours', 'p'), new ManualTask('theirs', 'q')]
    const callers = [submit(orchestrator, ours), submit(orchestrator, theirs)]
    // Needs no settling before it: requests are handled in their order, so both tasks are
    // submitted before the abort looks for its project.
    await orchestrator.abortByTag('p')
    await theirs.finish()
    expect(callers.map(({ answer }) => answer)).toEqual([aborted, 'theirs done'])
  })

  test('waits for tasks that take their time; the same task may follow at once', async () => {
    const orchestrator = new TaskOrchestrator(1, { ifAlreadyInProgress: 'ignore' })
    const stubborn = Object.assign(new ManualTask('same'), { onAbort: () => {} })
    const next = new ManualTask('same')
    submit(orchestrator, stubborn)
    let done = false
    // Not awaited, as it completes only after stubborn is finished further down. The next task is
    // requested behind it and handled after that end; any sooner, the policy 'ignore' would refuse
    // it.
    orchestrator.abortByTag('p').then(() => {
      done = true
    })
    submit(orchestrator, next)
    await settle()
    expect([done, next.runs]).toEqual([false, 0])
    await stubborn.finish()
    expect([done, next.runs]).toEqual([true, 1])
  })

  test('a burst of requests behind an abort keeps to the limit', async () => {
    const orchestrator = new TaskOrchestrator(1)
    const tasks = ['a', 'b', 'c'].map((id) => new ManualTask(id))
    submit(orchestrator, tasks[0] as ManualTask)
    orchestrator.abortAll()
    submit(orchestrator, tasks[1] as ManualTask)
    submit(orchestrator, tasks[2] as ManualTask)
    await settle()
    expect(running(tasks)).toEqual(['a', 'b'])
  })
})

describe('stopping', () => {
  test('answers every request around it', async () => {
    const orchestrator = new TaskOrchestrator(1)
    const stubborn = Object.assign(new ManualTask('stubborn'), { onAbort: () => {} })
    const before = submit(orchestrator, stubborn)
    const stops = [orchestrator.stop(), orchestrator.stop()]
    const late = submit(orchestrator, new ManualTask('late'))
    // Requested before the stop has been handled, these queue behind it and are not rejected. The
    // stop has forgotten the running tasks by then, so abort finds none and gives false without
    // waiting for stubborn.
    const requests = [orchestrator.abort('stubborn'), orchestrator.abortByTag('p'), orchestrator.abortAll()]
    expect(await Promise.all(requests)).toEqual([false, undefined, undefined])
    expect([before.answer, late.answer]).toEqual([undefined, 'none'])

    await stubborn.finish()
    await Promise.all(stops)
    expect(before.answer).toBe('stubborn done')
    expect(await orchestrator.run(new ManualTask('later'))).toBeUndefined()
    await expect(orchestrator.abort('later')).rejects.toThrow('stopped')
  })

  test('a task that fails afterwards is not run again', async () => {
    const orchestrator = new TaskOrchestrator(1)
    const cancelled = Promise.withResolvers<string>()
    const task = {
      id: 'upload',
      run: vi.fn(() => cancelled.promise),
      // Rejects with an ordinary error, not an abort exception. DefaultTaskRetry would retry a
      // plain failure after 100 ms, so running all timers would reveal a second run.
      onAbort: () => cancelled.reject(new Error('cancelled')),
    }
    const caller = submit(orchestrator, task, { retry: new DefaultTaskRetry() })
    await settle()
    await orchestrator.stop()
    await vi.runAllTimersAsync()
    expect(task.run).toHaveBeenCalledTimes(1)
    expect(caller.answer).toBe('none')
  })
})
